-- One press of a button counts once, even if its answer gets lost and the page sends it again. Every press has a key
-- (`entry`), and the data interface keeps the first answer here for a month (backend/data/press.ts). So procedures needn't
-- know about keys:
--   sb.rpc('buy_hours', { p_hours: 5 }, entry)
--   sb.transaction([sb.from('meetings').update(…).eq(…), sb.rpc('buy_hours', { p_hours: 5 })], entry)
-- `sendOnce()` in public/rows/once.ts makes the keys. Only errors, and answers after which nothing had changed, aren't kept.
--
-- A table to which people add single rows has a column `entry uuid` instead, and a unique index `idx_<table>_once` on the
-- writer's address and that column. For a repeated insert, the data interface returns the stored row.

create table if not exists private.answers (
  caller_email text not null,
  procedure    text not null,                          -- or `transaction`
  entry        uuid not null,
  answer       jsonb not null,
  at           timestamptz not null default now(),
  primary key (caller_email, procedure, entry)
);
alter table private.answers add column if not exists content text; -- a hash of what was sent
create index if not exists idx_answers_at on private.answers (at);
