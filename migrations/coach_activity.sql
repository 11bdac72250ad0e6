-- What coaches do in the panel: an audit trail for the owner, and their questions to the panel's assistant.

-- The audit trail. Coaches add rows about themselves, but only the owner can read them.
create table if not exists coach_activity (
  id          bigint generated always as identity primary key,
  coach_email text not null,
  coach_role  text,
  event       text not null,
  severity    text not null default 'info',            -- info, warn, alert
  meta        jsonb default '{}',
  session_id  text,                                    -- a random id from the browser
  ua          text,                                    -- the browser's user agent, first 200 characters
  created_at  timestamptz not null default now(),
  -- The panel sends some 300 bytes. Long rows could hide the others: the owner's list would be too large to load.
  constraint entry_is_short check (octet_length(concat(coach_role, event, session_id, ua, meta)) <= 4000)
);
create index if not exists idx_ca_coach_time on coach_activity (coach_email, created_at desc);
create index if not exists idx_ca_sev on coach_activity (severity, created_at desc) where severity <> 'info';
create index if not exists idx_ca_time on coach_activity (created_at desc);
call private.people_write('coach_activity');

create policy caa_ins on coach_activity for insert to signed_in with check (coach_email = (select as_coach()));

create policy caa_admin_sel on coach_activity for select to signed_in using ((select is_admin()));

/* Summarizes each coach's activity since a time, most alerts first. Row rules return rows only to the owner. */
create or replace function activity_by_coach(p_since timestamptz) returns table (
  coach_email text, coach_role text, views int, warns int, alerts int, last timestamptz
)
language sql stable set search_path = public, pg_temp as $$
  select coach_email, (array_agg(coach_role order by created_at desc))[1],
         count(*) filter (where event = 'view_client')::int as views,
         count(*) filter (where severity = 'warn')::int,
         count(*) filter (where severity = 'alert')::int as alerts,
         max(created_at) as last
  from coach_activity where created_at >= p_since
  group by coach_email
  order by alerts desc, views desc, last desc
$$;
grant execute on function activity_by_coach(timestamptz) to signed_in;

/* Returns the latest entries since a time, newest first: all, those with one severity, or `other` than info and alert. If
   there are more than `p_most`, it returns some of each coach, so that nobody's entries hide those of others. Row rules
   return rows only to the owner. */
create or replace function latest_activity(p_since timestamptz, p_severity text, p_most int) returns setof coach_activity
language sql stable set search_path = public, pg_temp as $$
  select (entry).*
  from (
    select entry from (
      select entry, row_number() over (partition by coach_email order by created_at desc, id desc) as place
      from coach_activity entry
      where created_at >= p_since and case p_severity
        when 'all' then true when 'other' then severity not in ('info', 'alert') else severity = p_severity end
    ) ranked order by place, (entry).created_at desc limit p_most
  ) some_of_each order by (entry).created_at desc, (entry).id desc
$$;
grant execute on function latest_activity(timestamptz, text, int) to signed_in;

/* Adds an alert to a coach's audit trail and to the owner's notifications. A long `p_meta` is left out. Returns the coach's
   name if the owner should also get a push, and null if the same alert about this coach was sent within the last ten
   minutes. */
create or replace function raise_activity_alert(
  p_coach text, p_event text, p_label text, p_meta jsonb, p_session text, p_ua text
) returns text
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  owner  constant text := (select nullif(lower(admin_email), '') from private.settings);
  called constant text := coalesce(
    (select nullif(name, '') from coaches where email = p_coach), split_part(p_coach, '@', 1));
  works  constant text := (select role from coaches where email = p_coach);
begin
  -- The coach's daily limit doesn't hold here, because the server writes these rows. The panel sends at most 720 a day.
  if (select count(*) from (
        select from coach_activity
        where coach_email = p_coach and severity = 'alert' and created_at > now() - interval '1 day'
        limit 2000) today) = 2000 then
    return null;
  end if;
  if octet_length(p_meta::text) > 2000 then p_meta := '{}'; end if;
  insert into coach_activity (coach_email, coach_role, event, severity, meta, session_id, ua)
  values (p_coach, works, p_event, 'alert', p_meta, p_session, p_ua);
  perform pg_advisory_xact_lock(hashtextextended(concat_ws(' ', 'activity alert', p_coach, p_event), 0));
  if owner is null or exists (
    select from coach_notifications
    where coach_email = owner and client_email = p_coach and created_at > now() - interval '10 minutes'
      and data ->> 'kind' = 'coach_activity_alert' and data ->> 'event' = p_event) then
    return null;
  end if;
  insert into coach_notifications (coach_email, client_email, client_name, data)
  values (owner, p_coach, called, jsonb_build_object(
    'kind', 'coach_activity_alert', 'event', p_event, 'label', p_label, 'meta', p_meta, 'coach_role', works));
  return called;
end $$;
grant execute on function raise_activity_alert(text, text, text, jsonb, text, text) to server;

create table if not exists assistant_log (
  id          bigint generated always as identity primary key,
  coach_email text not null,
  query       text not null,
  answer      text,
  action      text,                                    -- empty, reminder, freeze, unfreeze
  channel     text not null default 'panel',           -- panel, whatsapp, telegram
  created_at  timestamptz not null default now()
);
create index if not exists idx_assistant_log on assistant_log (coach_email, created_at desc);
call private.people_write('assistant_log');

create policy al_all on assistant_log for all to signed_in using (
  coach_email = (select caller_email()) or (select is_admin()));
