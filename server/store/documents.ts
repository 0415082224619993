/** Documents that a branch keeps about its people. `type` is a digit of `typeDigits` in `domain/documents.ts`. */
import { watchFiles } from './files.ts';

export const documents = `
create table document(
  file text primary key references file, account integer not null references account on delete cascade,
  name text not null, type text not null, time integer not null);
create index document_of on document(account);
${watchFiles({ table: 'document', filesIn: 'new.file', rowKey: 'new.file' })}
`;
