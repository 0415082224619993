/** The tables of mail addresses and second phone numbers to which one-time passwords can also be sent. */
export const recovery = `
-- "phone" is a number that signs in, "address" a mail address or second number that its owner has proved.
create table proof(
  phone text not null references phone, address text not null, since integer not null,
  primary key (phone, address)) without rowid;
create index proof_of on proof(address);
-- A proved address gets passwords only while the record of a person with this number still has it. So the office can
-- take it back by changing the record. "details.other" is the second phone number there.
create view recovery as
  select phone, address, since from proof where exists (
    select 1 from person p join account a on a.person = p.id join details d on d.account = a.id
    where p.phone = proof.phone and a.active = 1 and proof.address in (lower(d.mail), d.other));
-- The accounts that were asked for a mail address. "address" is null when the person has none, "hash" is that of the
-- key in the link that was mailed. "phone" is the account's number at that time: if the account gets another number,
-- the link must not prove the address for that one.
create table mail_question(
  account integer primary key references account on delete cascade, address text, hash text, time integer not null,
  tries integer not null default 0, phone text);
create index mail_question_by_link on mail_question(hash) where hash is not null;
`;
