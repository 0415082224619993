/** Values that the deployment made for itself and must find again, as its keys. */
export const settings = `
create table setting(name text primary key, value text not null) without rowid;
`;
