-- What would grow for ever, and no screen looks back to. The server clears some of it every hour.

create index if not exists idx_coach_notifications_read on coach_notifications (created_at) where read;

/* At most so many rows of each table, so that nobody waits for the first time in a database that is years old. */
create or replace function private.clear_old(p_most int default 50000) returns void
language sql as $$
  -- The owner looks at a week. What was flagged stays.
  delete from coach_activity where ctid = any (array(
    select ctid from coach_activity where created_at < now() - interval '30 days' and severity = 'info'
    order by created_at limit p_most));
  -- The bell shows the newest, and the league counts the records of one month.
  delete from coach_notifications where ctid = any (array(
    select ctid from coach_notifications where read and created_at < now() - interval '6 months' limit p_most));
  -- As long as a device may go unused (backend/identity/sessions.ts).
  delete from identity.sessions where renewed_at < now() - interval '90 days' or ends_at < now();
  -- The chat service repeats a message within a day.
  delete from tg_updates where seen_at < now() - interval '7 days';
$$;
