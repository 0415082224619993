/** When a message is tried next, and how often it was. Those of the time before were never meant to be sent. */
export const outboxTries = `
alter table outbox add column next integer;
alter table outbox add column tries integer not null default 0;
create index outbox_due on outbox(next);
`;
