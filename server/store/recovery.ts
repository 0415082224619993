/** Where one-time passwords can go beside the number itself. */
export const recovery = `
-- An address or a second number that was proved, for a number that signs in.
create table proof(
  phone text not null references phone, address text not null, since integer not null,
  primary key (phone, address)) without rowid;
create index proof_of on proof(address);
-- It counts as long as somebody's record at this number has it: the office can take it back.
create view recovery as
  select f.phone, f.address, f.since from proof f where exists (
    select 1 from person p join account a on a.person = p.id join details d on d.account = a.id
    where p.phone = f.phone and a.active = 1 and f.address in (lower(d.mail), d.other));
-- Who was asked for a mail address: the link that is on its way there, or no address where there is none. "phone" is whose
-- number it was then: an account can get another one, which that address must not open.
create table mail_question(
  account integer primary key references account on delete cascade, address text, hash text, time integer not null,
  tries integer not null default 0, phone text);
create index mail_question_by_link on mail_question(hash) where hash is not null;
`;
