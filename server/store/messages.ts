/** The SMS track of a branch: what it has sent, and how many SMS were left after that. */
export const messages = `
-- "used" is the number of SMS that the branch has paid for a text, and "balance" how many it had left then. SMS that
-- could not be delivered are given back in another row: its "used" is negative, and "returned" is the first row.
create table sms(
  id integer primary key, branch integer not null references branch, time integer not null, text text not null,
  used integer not null, balance integer, returned integer references sms);
create index sms_of on sms(branch, used);
create index sms_returned on sms(returned);
`;
