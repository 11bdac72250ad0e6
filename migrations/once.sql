-- One press counts once. An answer can get lost after its work was done, and the page sends the same again: with the
-- same key, made at the press.
--
-- A table whose rows come from a press has a column `entry uuid` and a unique index `idx_<table>_once` on the writer's
-- address and that column: the data interface gives back the row that stands. A procedure takes `p_entry uuid` and
-- repeats its first answer:
--   before jsonb := private.first_answer('buy_hours', p_entry);
--   …
--   if before is not null then return before; end if;
--   …
--   return private.keep_answer('buy_hours', p_entry, jsonb_build_object('ok', true));
-- A refusal need not be kept. Where the work is one new row, its own column `entry` does instead.

create table if not exists private.answers (
  caller_email text not null,
  procedure    text not null,
  entry        uuid not null,
  answer       jsonb not null,
  at           timestamptz not null default now(),
  primary key (caller_email, procedure, entry)
);
create index if not exists idx_answers_at on private.answers (at);

/* What the caller was answered when he sent this press before, or null. The same press on another connection waits
   until this transaction has ended. */
create or replace function private.first_answer(p_procedure text, p_entry uuid) returns jsonb
language plpgsql as $$
begin
  if caller_email() is null or p_entry is null then return null; end if;
  perform pg_advisory_xact_lock(hashtextextended(concat_ws(' ', caller_email(), p_procedure, p_entry), 0));
  return (select answer from private.answers
          where (caller_email, procedure, entry) = (caller_email(), p_procedure, p_entry));
end $$;

/* Keeps it for a month, and hands it on. */
create or replace function private.keep_answer(p_procedure text, p_entry uuid, p_answer jsonb) returns jsonb
language plpgsql as $$
begin
  if caller_email() is null or p_entry is null then return p_answer; end if;
  insert into private.answers (caller_email, procedure, entry, answer)
  values (caller_email(), p_procedure, p_entry, p_answer);
  -- Those that somebody else is clearing away are left to him.
  delete from private.answers where ctid = any (array(
    select ctid from private.answers where at < now() - interval '1 month' limit 100 for update skip locked));
  return p_answer;
end $$;
