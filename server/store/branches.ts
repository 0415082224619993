/** Where a branch is and how it is reached. */
export const branchDetails = `
create table branch_details(
  branch integer primary key references branch on delete cascade, code text not null, mail text not null,
  phone text not null, address text not null, postcode text not null, city text not null, state text not null,
  country text not null);
`;
