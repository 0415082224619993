/** The tables of mail addresses and second phone numbers to which one-time passwords can also be sent. */
export const recovery = `
-- "phone" is a number that signs in, "address" a mail address or second number that its owner has proved, and "since"
-- the time at which that happened.
create table proof(
  phone text not null references phone, address text not null, since integer not null,
  primary key (phone, address)) without rowid;
create index proof_of on proof(address);
-- One-time passwords are sent to a proved address only while it is also in the details of a person with this number. So
-- the office can stop them by changing the details. "details.other" is the person's second phone number.
create view recovery as
  select phone, address, since from proof where exists (
    select 1 from person p join account a on a.person = p.id join details d on d.account = a.id
    where p.phone = proof.phone and a.active = 1 and proof.address in (lower(d.mail), d.other));
-- The accounts that were asked for a mail address. "address" is the answer, or null if the person has none. A link was
-- mailed to the address: "hash" is the hash of the link's key, "time" when the link was sent, and "tries" how often
-- somebody has entered a phone number on its page. "phone" is the account's number at that time: if the account gets
-- another number, the link must not prove the address for the new number.
create table mail_question(
  account integer primary key references account on delete cascade, address text, hash text, time integer not null,
  tries integer not null default 0, phone text);
create index mail_question_by_link on mail_question(hash) where hash is not null;
`;
