-- One press of a button counts once, even if its answer gets lost and the page sends it again. Each press has a key
-- (`entry`, from `sendOnce()` in public/rows/once.ts), and the data interface keeps the answer here for a month
-- (backend/data/press.ts). So no procedure or table needs to know about keys. An error isn't kept, and neither is an answer
-- after which nothing had changed: the next try may succeed.
--
-- Where the page itself has to recognise the row, or two devices may write the same one, a table has a column `entry uuid`
-- and a unique index `idx_<table>_once` on the writer's address and that column. For a repeated insert, the data interface
-- returns the stored row. Most of these columns are filled only by the phone apps and open pages of version 1.0.0.

create table if not exists private.answers (
  caller_email text not null,
  procedure    text not null,                          -- or `transaction`
  entry        uuid not null,
  answer       jsonb not null,
  at           timestamptz not null default now(),
  primary key (caller_email, procedure, entry)
);
alter table private.answers add column if not exists content text; -- a hash of the request; null from version 1.0.0
create index if not exists idx_answers_at on private.answers (at);

-- In version 1.0.0, procedures took the key as an argument, and some of them kept it in the rows that they wrote. A
-- page that is open during the upgrade may repeat such a request, which is then refused.
do $$
declare
  old text;
begin
  select string_agg(oid::regprocedure::text, ', ') into old from pg_proc
  where pronamespace = 'public'::regnamespace and 'p_entry' = any (proargnames);
  if old is null then return; end if;
  execute 'drop function ' || old;
  insert into private.answers (caller_email, procedure, entry, answer, content)
  select person, procedure, entry, 'null', 'unknown' from (
    select coach_email, 'issue_receipt', entry, created_at from receipts
    union all select coach_email, 'settle_former_debt', entry, created_at from client_debt_transactions
    union all select coach_email, 'add_income', entry, created_at from coach_sales where status = 'manual'
    union all select coach_email, 'spend_tokens', entry, created_at from token_usage
    union all select client_email, 'spend_tokens', entry, created_at from client_token_spends
    union all select owner_email, 'give_package', entry, created_at from studio_package_orders where applied
  ) written (person, procedure, entry, at) where entry is not null and at > now() - interval '1 month' on conflict do nothing;
end $$;
drop function if exists private.first_answer(text, uuid);
drop function if exists private.keep_answer(text, uuid, jsonb);
