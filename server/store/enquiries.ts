/**
 * The tables of enquiries: people who asked about admission, and the office's remarks on them. `alternate` is a second
 * phone number, and `reminder` the day to call again. `level` says how interested the person is, and `source` where the
 * person heard of the institute: `contract/services/enquiries.ts` lists their letters and digits.
 */
export const enquiries = `
create table enquiry(
  id integer primary key, branch integer not null references branch, class integer references class,
  name text not null, phone text not null, alternate text, address text not null default '',
  level text not null default 'M', source text not null default '1', reminder text, open integer not null default 1);
create index enquiry_of on enquiry(branch, open);
create index enquiry_by_class on enquiry(class) where class is not null;
create table enquiry_remark(
  id integer primary key, enquiry integer not null references enquiry on delete cascade, text text not null,
  time integer not null, author integer references account on delete set null);
create index enquiry_remark_of on enquiry_remark(enquiry);
create index enquiry_remark_by_author on enquiry_remark(author) where author is not null;
`;

/**
 * Each academic session has classes of its own, and a list of enquiries finds those of other years by their names. When
 * a class is renamed, this table keeps the link between an enquiry and a class that has another name from then on.
 */
export const classesOfEnquiries = `
create table enquiry_class(
  enquiry integer not null references enquiry on delete cascade, class integer not null references class on delete cascade,
  primary key (enquiry, class)) without rowid;
create index enquiry_class_in on enquiry_class(class);
`;
