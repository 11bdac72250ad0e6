-- Makes repeated requests safe. An answer can get lost after the work was done, and then the page sends the request again
-- with the same key, made when the button was pressed. The work is done only once.
--
-- A table to which people add rows by a button has a column `entry uuid`, and a unique index `idx_<table>_once` on the
-- writer's address and that column. For a repeated insert, the data interface returns the stored row. A procedure takes
-- `p_entry uuid` and repeats its first answer:
--   before jsonb := private.first_answer('buy_hours', p_entry);
--   …
--   if before is not null then return before; end if;
--   …
--   return private.keep_answer('buy_hours', p_entry, jsonb_build_object('ok', true));
-- A refusal needn't be kept. A procedure that only adds one row can use that row's column `entry` instead.

create table if not exists private.answers (
  caller_email text not null,
  procedure    text not null,
  entry        uuid not null,
  answer       jsonb not null,
  at           timestamptz not null default now(),
  primary key (caller_email, procedure, entry)
);
create index if not exists idx_answers_at on private.answers (at);

/* Returns the answer that the caller got for this key before, or null. If the same request is running on another
   connection, waits until its transaction has ended. */
create or replace function private.first_answer(p_procedure text, p_entry uuid) returns jsonb
language plpgsql as $$
begin
  if caller_email() is null or p_entry is null then return null; end if;
  perform pg_advisory_xact_lock(hashtextextended(concat_ws(' ', caller_email(), p_procedure, p_entry), 0));
  return (select answer from private.answers
          where (caller_email, procedure, entry) = (caller_email(), p_procedure, p_entry));
end $$;

/* Stores the answer for a month and returns it. */
create or replace function private.keep_answer(p_procedure text, p_entry uuid, p_answer jsonb) returns jsonb
language plpgsql as $$
begin
  if caller_email() is null or p_entry is null then return p_answer; end if;
  insert into private.answers (caller_email, procedure, entry, answer)
  values (caller_email(), p_procedure, p_entry, p_answer);
  -- Skips rows that another request is deleting.
  delete from private.answers where ctid = any (array(
    select ctid from private.answers where at < now() - interval '1 month' limit 100 for update skip locked));
  return p_answer;
end $$;
