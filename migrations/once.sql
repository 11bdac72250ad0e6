-- What one press of a button stores counts once, even if its answer gets lost. Each press has a key (`entry`, from
-- public/rows/once.ts), and the data interface keeps the answer here for a month (backend/data/press.ts). So no procedure
-- or table needs to know about keys. An error isn't kept, and neither is an answer after which nothing had changed.
--
-- Where the page itself has to recognise the row, or two devices may write the same one, a table has a column `entry uuid`
-- and a unique index `idx_<table>_once` on the writer's address and that column. For a repeated insert, the data interface
-- returns the stored row.

create table if not exists private.presses (
  caller_email text not null,
  entry        uuid not null,
  answer       jsonb,                                  -- null: closed before the press arrived, so it stores nothing
  at           timestamptz not null default now(),
  primary key (caller_email, entry)
);
create index if not exists idx_presses_at on private.presses (at);

-- Returns the press, or null if it is unknown. Waits while it is at work on another connection.
create or replace function private.known_press(p_caller text, p_entry uuid) returns private.presses
language plpgsql as $$
begin
  perform pg_advisory_xact_lock(hashtextextended(p_caller || p_entry, 0));
  return (select p from private.presses p where (caller_email, entry) = (p_caller, p_entry));
end $$;

-- Says what became of the caller's press: its answer and how many seconds ago it was stored. Null if it stored nothing.
-- Its key is then closed: if the request is still on its way, it will be refused.
create or replace function settle_press(p_entry uuid) returns jsonb
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  press private.presses := private.known_press(private.must_be_signed_in(), p_entry);
begin
  if press.answer is not null then
    return jsonb_build_object('answer', press.answer, 'ago', extract(epoch from clock_timestamp() - press.at));
  end if;
  insert into private.presses (caller_email, entry) values (caller_email(), p_entry) on conflict do nothing;
  return null;
end $$;
grant execute on function settle_press to signed_in;
