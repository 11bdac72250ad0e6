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
  sum          uuid,                                   -- if it stored money: identifies the sum, and whom it is for
  primary key (caller_email, entry)
);
create index if not exists idx_presses_at on private.presses (at);

-- Returns the press. If it is unknown, returns the caller's last press that stored the same sum within ten minutes: on
-- another device, the answer may have got lost. Waits while such a press is at work on another connection.
create or replace function private.known_press(p_caller text, p_entry uuid, p_sum uuid default null)
returns private.presses
language plpgsql as $$
declare
  press private.presses;
begin
  perform pg_advisory_xact_lock(hashtextextended(p_caller || p_entry, 0));
  select * into press from private.presses where (caller_email, entry) = (p_caller, p_entry);
  if found or p_sum is null then return press; end if;
  perform pg_advisory_xact_lock(hashtextextended(p_caller || p_sum, 0));
  return (
    select p from private.presses p
    where (caller_email, sum) = (p_caller, p_sum) and at > now() - interval '10 minutes' order by at desc limit 1);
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

-- For a change that follows from a number on the screen: fails if that is no longer the stored one. Another device may have
-- made the same change. Call it with the row locked.
create or replace function private.must_be_shown(p_stored numeric, p_shown numeric, p_name text default 'היתרה') returns void
language plpgsql as $$
begin
  if p_stored is distinct from round(p_shown, 2) then
    raise exception '% השתנתה בינתיים. בדוק אותה ונסה שוב.', p_name;
  end if;
end $$;
