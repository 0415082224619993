/** Values that the server makes for itself and must find again after a restart, such as its keys. */
export const settings = `
create table setting(name text primary key, value text not null) without rowid;
`;
