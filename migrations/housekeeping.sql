-- Deletes old rows that no screen shows any more, from tables that would otherwise grow forever, and forgets missed classes
-- after three months. The server runs this every hour. `failed` says whose row couldn't be changed, and why.

create index if not exists idx_coach_notifications_read on coach_notifications (created_at) where read;

create or replace function private.clear_old(out failed text[])
language plpgsql as $$
declare
  trainee text;
  unused  text[];
begin
  -- The owner's screen shows one week. Entries with a warning or an alert are kept.
  delete from coach_activity where created_at < now() - interval '30 days' and severity = 'info';
  -- The coach's list shows only the newest notifications, and the league counts the records of one month.
  delete from coach_notifications where read and created_at < now() - interval '6 months';
  -- Devices are signed out after 90 days without use (backend/identity/sessions.ts).
  delete from identity.sessions where renewed_at < now() - interval '90 days' or ends_at < now();
  delete from private.presses where at < now() - interval '1 month';
  -- Pages that were open during a move send the old address until they are loaded again.
  delete from private.moves where moved_at < now() - interval '7 days';
  -- The chat service stops resending an update after a day.
  delete from tg_updates where seen_at < now() - interval '7 days';

  for trainee in select email from clients where no_show_count > 0 and no_show_count <> private.missed_classes(email) loop
    begin
      update clients set no_show_count = private.missed_classes(email) where email = trainee;
    exception when others then
      failed := failed || format('%s: %s', trainee, sqlerrm);
    end;
  end loop;

  -- Exercises without a best set. Invented names would fill the records boards' list, which the board `all` reads whole. A
  -- workout that is being saved locks its exercises, so the lock comes first, and then a second look.
  unused := array(
    select name from private.logged_exercises where not exists (select from best_sets where exercise_name = name)
    limit 50000 for update skip locked);
  delete from private.logged_exercises
  where name = any (unused) and not exists (select from best_sets where exercise_name = name);
end $$;
