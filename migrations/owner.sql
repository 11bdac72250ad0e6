-- The platform's owner. Their address is a setting of the installation, so another person can become the owner at any start
-- of the server.

/* Stores the owner's address. Another owner takes over the former one's trainees, applicants, messages and notifications.
   Money and private notes stay with whoever wrote them, as when a trainee changes coach. Returns what moved, and from whom;
   `former` is null if nothing did. `is_senior`: their role `admin` ended, and they are a senior coach now. */
create or replace function private.set_owner(
  p_email text, out former text, out trainees int, out applicants int, out messages int, out is_senior boolean
)
language plpgsql set search_path = public, pg_temp as $$
declare
  care  text;
  moved text[];
begin
  select coalesce(nullif(track_holder, ''), lower(admin_email)) into former from private.settings for update;
  update private.settings set admin_email = p_email, track_holder = coalesce(nullif(p_email, ''), former)
  where admin_email <> p_email or track_holder = '';
  former := nullif(former, '');
  if former = p_email or p_email = '' then former := null; end if;
  if former is null then return; end if;

  -- The former owner may have set the next one's password. The next owner can sign in by a mailed link.
  update identity.accounts set password_hash = null, lender = null where email = p_email and lender is not null;
  delete from identity.sessions s using identity.accounts a
  where a.id = account_id and a.email = p_email and s.lender is not null;

  moved := array(select email from clients where coach_email = former and email <> former);
  update clients set coach_email = p_email where email = any (moved);
  select count(*) filter (where not private.is_open_request(c)), count(*) filter (where private.is_open_request(c))
  into trainees, applicants from clients c where email = any (moved);
  -- A coach can read rows that bear the coach's address, also after losing the trainee.
  foreach care in array array['body_measurements', 'progress_entries', 'body_photos', 'checkins', 'signed_documents',
                              'cycles', 'cycle_history', 'peak_week_plans', 'coach_meetings'] loop
    execute format('update %I set coach_email = $1 where coach_email = $2 and client_email = any ($3)', care)
    using p_email, former, moved;
  end loop;
  update messages m set
    coach_email = p_email, sender_email = case sender_email when former then p_email else sender_email end
  where coach_email = former and client_email = any (moved);
  get diagnostics messages = row_count;
  update group_messages set coach_email = p_email where coach_email = former;
  update feed_posts set coach_email = p_email where coach_email = former;
  update coach_notifications set coach_email = p_email where coach_email = former;
  update coaches set role = 'senior' where email = former and role = 'admin';
  is_senior := found;
end $$;
