/** When people last used the app. */
export const logins = `
-- The day on which an account was last opened.
create table visit(account integer primary key references account, day text not null);
`;
