-- What the system tells people: notifications in the coach panel, pushes, scheduled messages, and warnings about
-- trainees who may leave.

-- Notifications in the coach panel. They are kept as a record: coaches can mark them as read, and only the
-- owner can delete them.
create table if not exists coach_notifications (
  id           bigint generated always as identity primary key,
  coach_email  text not null,                          -- who is notified: a coach or the owner
  client_email text,                                   -- who it is about
  client_name  text,
  read         boolean default false,
  data         jsonb,                                  -- {kind, …}; a finished workout has no kind
  created_at   timestamptz not null default now(),
  entry        uuid,
  is_past      boolean                                 -- the bell has enough newer ones of this kind about the same person
);
create index if not exists idx_coach_notifications on coach_notifications (coach_email, created_at desc);
create unique index if not exists idx_coach_notifications_once on coach_notifications (client_email, entry);
-- Of an alarm: true until somebody answers the trainee or marks it as handled.
alter table coach_notifications add column if not exists is_open boolean;
create index if not exists idx_coach_notifications_open on coach_notifications (coach_email, client_email) where is_open;
call private.people_write('coach_notifications', but => 'is_past, is_open', changes => 'read');

create policy notif_coach_sel on coach_notifications for select to signed_in using (
  coach_email = (select as_coach()));

create policy notif_coach_upd on coach_notifications for update to signed_in using (
  coach_email = (select as_coach()));

-- Trainees themselves tell only of a finished workout, which has no kind.
create policy notif_client_ins on coach_notifications for insert to signed_in with check (
  client_email = (select caller_email()) and coach_email = (select my_coach()) and data ->> 'kind' is null);

create policy notif_admin_sel on coach_notifications for select to signed_in using ((select is_admin()));

create policy notif_admin_del on coach_notifications for delete to signed_in using ((select is_admin()));

create index if not exists idx_coach_notifications_bell
  on coach_notifications (coach_email, coalesce(data ->> 'kind', ''), created_at desc) where is_past is not true;
create index if not exists idx_coach_notifications_person
  on coach_notifications (client_email, coach_email, coalesce(data ->> 'kind', ''), created_at desc)
  where is_past is not true;

/* Keeps 20 notifications of a kind about a person in the bell: a trainee can report hundreds of payments. */
create or replace function private.end_notice() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  update coach_notifications set is_past = true where id in (
    select id from coach_notifications where id in (
      select id from coach_notifications
      where client_email = new.client_email and coach_email = new.coach_email
        and coalesce(data ->> 'kind', '') = coalesce(new.data ->> 'kind', '') and is_past is not true
      order by created_at desc, id desc offset 20)
    for no key update skip locked); -- two at once would deadlock
  return null;
end $$;
create or replace trigger trg_end_notice after insert on coach_notifications
  for each row when (new.client_email <> '') execute function private.end_notice();

/* Returns the id that a notification holds, or null if it holds something else. A comparison with the id as text would read
   the whole table instead of its index. */
create or replace function private.id_in(notice jsonb, field text) returns bigint
language sql immutable parallel safe as $$
  select case when notice ->> field ~ '^[0-9]{1,18}$' then (notice ->> field)::bigint end
$$;

/* Returns the newest notifications in a coach's bell, 70 of each kind. So none hides those of another kind, or about another
   person. Also returns the newest open alarm of each kind about each person, however old, and about those whom a senior coach
   shows the caller. `is_waiting` tells whether the coach still has something to do; null where nobody can know. */
create or replace function bell_notices(p_coach text default caller_email()) returns setof coach_notifications
language plpgsql stable security definer set search_path = public, pg_temp as $$
begin
  perform private.must_be_signed_in();
  if p_coach is distinct from as_coach() and not is_admin() then return; end if;
  return query
    with recursive kinds (kind) as (
      select min(coalesce(data ->> 'kind', '')) from coach_notifications where coach_email = p_coach and is_past is not true
      union all
      select (select min(coalesce(data ->> 'kind', '')) from coach_notifications
              where coach_email = p_coach and is_past is not true and coalesce(data ->> 'kind', '') > kinds.kind)
      from kinds where kind is not null
    ),
    listed (id) as (
      select newest.id
      from kinds, lateral (
        select own.id from coach_notifications own
        where coach_email = p_coach and coalesce(data ->> 'kind', '') = kind and is_past is not true
        order by created_at desc, own.id desc limit 70) newest
      union
      select max(alarm.id) from coach_notifications alarm
      where coach_email = p_coach and is_open group by client_email, data ->> 'kind'
      union
      select max(alarm.id) from coach_notifications alarm
      join deputy_threads() thread using (coach_email, client_email)
      where is_open and p_coach = caller_email() group by client_email, data ->> 'kind'
    )
    select shown.*
    from coach_notifications n join listed using (id),
    lateral jsonb_populate_record(n, case when coalesce(data ->> 'kind', '') = '' then '{}' else
      jsonb_build_object('data', data || jsonb_build_object('is_waiting', case data ->> 'kind'
        when 'payment_claim' then exists (
          select from client_debt_transactions t
          where t.coach_email = p_coach and status = 'pending' and t.id = private.id_in(n.data, 'payment_id'))
        when 'churn_risk' then exists (
          select from churn_alerts a
          where a.coach_email = p_coach and status = 'new' and a.id = private.id_in(n.data, 'alert_id'))
        when 'new_lead' then exists (
          select from coach_sales s where s.coach_email = p_coach and status = 'lead' and lead_phone = n.data ->> 'phone')
        when 'urgent_question' then coalesce(is_open, false)
        when 'concern' then coalesce(is_open, false)
        when 'teacher_withdrew' then exists (
          select from studio_slots s
          where s.id = private.id_in(n.data, 'slot_id') and slot_start > now() and status = 'scheduled'
            and coalesce(s.coach_email, '') = ''
            and not exists (select from studio_coach_bookings b where b.slot_id = s.id and b.status = 'approved'))
      end)) end) shown
    order by shown.created_at desc, shown.id desc;
end $$;
grant execute on function bell_notices(text) to signed_in;

/* Ends the alarms about a trainee whom somebody answers. Reminders, reports and other messages that a button words answer
   nothing. Stored, because the coach may clear the chat later. */
create or replace function private.end_alarms() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  update coach_notifications set is_open = false
  where (coach_email, client_email) = (new.coach_email, new.client_email) and is_open;
  return null;
end $$;

create or replace trigger trg_end_alarms after insert on messages
  for each row when (new.sender_email <> new.client_email and not new.is_automatic) execute function private.end_alarms();

/* Marks an alarm as handled, together with the earlier ones of its kind about the same trainee, or opens it again: a question
   about a bill ends no cry for help. Coaches may do so, and deputies to whom the trainee is shown. Returns the ids of the
   changed alarms. */
create or replace function handle_alarm(p_id bigint, p_handled boolean default true) returns setof bigint
language sql security definer set search_path = public, pg_temp as $$
  update coach_notifications alarm set is_open = not p_handled
  from coach_notifications pressed
  where pressed.id = p_id and pressed.is_open is not null
    and (pressed.coach_email = (select as_coach()) or (select is_admin())
      or (pressed.coach_email, pressed.client_email) in (select * from deputy_threads()))
    and (alarm.coach_email, alarm.client_email) = (pressed.coach_email, pressed.client_email)
    and alarm.data ->> 'kind' = pressed.data ->> 'kind'
    and case when p_handled then alarm.is_open and alarm.id <= p_id else alarm.id = p_id end
  returning alarm.id
$$;
grant execute on function handle_alarm(bigint, boolean) to signed_in;

-- Alarms from before the column existed. Older ones count as handled.
do $$ begin
  if private.first_time('alarms of the last week are open') then
    update coach_notifications n set is_open = true
    from coaches c
    where n.coach_email = c.email and coalesce(data ->> 'kind', '') = 'urgent_question' and is_past is not true
      and n.created_at > now() - interval '7 days'
      and not exists (
        select from messages m
        where (m.coach_email, m.client_email) = (n.coach_email, n.client_email) and sender_email <> m.client_email
          and not is_automatic and m.created_at > n.created_at);
  end if;
end $$;

/* Sets the name in what a trainee sends to their coach, so that it can't be another trainee's. */
create or replace function private.sign_as_trainee() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  new.client_name := (select private.shown_name(name, email) from clients where email = new.client_email);
  return new;
end $$;

create or replace trigger trg_sign_as_trainee before insert on coach_notifications
  for each row when (current_user = 'signed_in' and new.client_email = caller_email())
  execute function private.sign_as_trainee();

/* Tells the coach of a finished workout, together with its log. Saving the log again updates the notification. A workout
   also ends a warning that the trainee may leave: until the next check, it would name days of silence. */
create or replace function private.tell_of_workout() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  insert into coach_notifications (coach_email, client_email, client_name, data, entry)
  select my_coach(), email, private.shown_name(name, email), new.notice - 'kind' || jsonb_build_object('log_id', new.id),
    md5('workout ' || new.id)::uuid
  from clients where email = new.client_email and my_coach() is not null
  on conflict (client_email, entry) do update set data = excluded.data;
  update churn_alerts set status = 'over' where client_email = new.client_email and status <> 'over';
  return null;
end $$;
create or replace trigger trg_tell_of_workout after insert or update of notice on workout_logs
  for each row when (current_user = 'signed_in' and new.notice is not null) execute function private.tell_of_workout();

-- One device per person, the latest. People can read only their own row, because server functions send the pushes.
create table if not exists push_tokens (
  user_email          text primary key,
  onesignal_player_id text,
  updated_at          timestamptz default now(),
  -- The session in which the device was registered. The registration ends with it.
  session_id          uuid references identity.sessions (id) on update cascade on delete cascade
);
create index if not exists idx_push_tokens_session on push_tokens (session_id);
call private.people_write('push_tokens', but => 'session_id');

create or replace function private.sign_registration() returns trigger
language plpgsql as $$
begin new.session_id := nullif(current_setting('request.session', true), '')::uuid; return new; end $$;

create or replace trigger trg_sign_registration before insert or update on push_tokens
  for each row when (current_user = 'signed_in') execute function private.sign_registration();

/* Returns the devices on which these people get notices: a session that no longer opens the account gets none. */
create or replace function devices_of(p_people text[]) returns setof text
language sql stable security definer set search_path = public, pg_temp as $$
  select onesignal_player_id from push_tokens t left join identity.sessions s on s.id = session_id
  where user_email = any (p_people) and onesignal_player_id <> '' and coalesce(s.ends_at > now(), true)
    and identity.opens(s.lender, user_email)
$$;
grant execute on function devices_of(text[]) to server;

create policy pt_sel on push_tokens for select to signed_in using (user_email = (select caller_email()));

create policy pt_own_ins on push_tokens for insert to signed_in with check (user_email = (select caller_email()));

create policy pt_own_upd on push_tokens for update to signed_in using (
  user_email = (select caller_email()) or (select is_admin()));

create policy pt_own_del on push_tokens for delete to signed_in using (
  user_email = (select caller_email()) or (select is_admin()));

/* Assigns a device to whoever registered on it last, even if the previous person left without signing out. */
create or replace function private.take_over_device() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  delete from push_tokens where onesignal_player_id = new.onesignal_player_id and user_email <> new.user_email;
  return null;
end $$;

create index if not exists idx_push_tokens_device on push_tokens using hash (onesignal_player_id);
create or replace trigger trg_take_over_device after insert or update of onesignal_player_id on push_tokens
  for each row when (new.onesignal_player_id <> '') execute function private.take_over_device();

-- Messages to all of a coach's trainees, once or every day. The coach panel sends those that are due while it is open.
create table if not exists scheduled_messages (
  id             bigint generated always as identity primary key,
  coach_email    text not null,
  message        text,
  recurring      boolean,
  time_of_day    text,                                 -- HH:MM, for a daily message
  scheduled_time timestamptz,                          -- for a daily message: when it was saved
  sent           boolean not null default false,
  last_sent_date date,
  send_time      text,                                 -- unused, like the next column: from an earlier design
  days_of_week   int[]
);
create index if not exists idx_sched_msgs_coach_time on scheduled_messages (coach_email, scheduled_time);
-- True for a message that was also posted in the group, to be sent at once. The row is deleted when everybody has it.
alter table scheduled_messages add column if not exists is_posted boolean not null default false;
-- When a panel began to send it. Null if none is sending it.
alter table scheduled_messages add column if not exists sending_since timestamptz;
-- How many devices the push services have accepted it for, while others still wait for it.
alter table scheduled_messages add column if not exists reached int not null default 0;
call private.people_write('scheduled_messages', but => 'sending_since, reached');

create policy sm_coach on scheduled_messages for all to signed_in using (
  coach_email = (select caller_email()) or (select is_admin()));

-- The devices that already have a message while others wait for it. The next attempt leaves them out.
create table if not exists private.reached_devices (
  message_id bigint not null references scheduled_messages (id) on delete cascade,
  day        date not null,                            -- of a one-time message: always the same
  device     text not null,                            -- its fingerprint
  primary key (message_id, day, device)
);

/* Returns the day for which `private.reached_devices` stores an attempt. */
create or replace function private.round_of(message scheduled_messages, p_day date) returns date
language sql immutable as $$ select case when message.recurring then p_day else '2000-01-01' end $$;

/* Lets one panel send a coach's message, and returns the devices that still need it. Null if there is nothing to send: the
   message was sent or deleted, or another panel is sending it. `p_day`: the day whose daily message it is. An attempt that was
   cut off ends after ten minutes. */
create or replace function begin_sending(p_message bigint, p_coach text, p_day date, p_people text[]) returns text[]
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  message scheduled_messages;
begin
  update scheduled_messages set sending_since = now()
  where id = p_message and coach_email = p_coach
    and case when recurring then coalesce(last_sent_date < p_day, true) else not sent end
    and coalesce(sending_since < now() - interval '10 minutes', true)
  returning * into message;
  if not found then return null; end if;
  delete from private.reached_devices where message_id = p_message and day <> private.round_of(message, p_day);
  return array(
    select id from devices_of(p_people) as one (id)
    where md5(id) not in (select device from private.reached_devices where message_id = p_message));
end $$;

/* Stores how an attempt ended. `p_taken`: the devices that the push services have accepted it for. `p_is_done`: nobody waits
   for it any more. */
create or replace function end_sending(p_message bigint, p_day date, p_taken text[], p_is_done boolean) returns void
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  message scheduled_messages;
begin
  select * into message from scheduled_messages where id = p_message for update;
  if not found then return; end if;
  if p_is_done and message.is_posted then
    delete from scheduled_messages where id = p_message;
  elsif p_is_done then
    delete from private.reached_devices where message_id = p_message;
    update scheduled_messages set sending_since = null, reached = 0,
      sent = not coalesce(recurring, false), last_sent_date = case when recurring then p_day end
    where id = p_message;
  else
    insert into private.reached_devices
    select p_message, private.round_of(message, p_day), md5(device) from unnest(p_taken) device
    on conflict do nothing;
    update scheduled_messages set sending_since = null,
      reached = (select count(*) from private.reached_devices where message_id = p_message)
    where id = p_message;
  end if;
end $$;
grant execute on function begin_sending(bigint, text, date, text[]), end_sending(bigint, date, text[], boolean) to server;

-- Warnings about trainees who may leave. The daily churn check adds one for each silence, brings it up to date, and ends
-- it when the trainee is back.
create table if not exists churn_alerts (
  id                bigint generated always as identity primary key,
  coach_email       text not null,
  client_email      text not null,
  client_name       text,
  risk_score        int,                               -- percent
  reasons           text[],
  suggested_message text,
  status            text not null default 'new',       -- new, sent, dismissed, over (the trainee is back)
  created_at        timestamptz not null default now()
);
create index if not exists idx_churn_alerts_coach on churn_alerts (coach_email, status);
create index if not exists idx_churn_alerts_time on churn_alerts (created_at);
call private.people_write('churn_alerts', changes => 'status');

create policy churn_coach_sel on churn_alerts for select to signed_in using (coach_email = (select as_coach()));

create policy churn_coach_upd on churn_alerts for update to signed_in using (coach_email = (select as_coach()));

create policy churn_admin on churn_alerts for all to signed_in using ((select is_admin()));

/* Returns when each trainee was last active: the newest workout, food entry, weigh-in, and message that the coach or the
   trainee wrote. A studio's class counts as a workout, unless they were marked as absent. Leaves out trainees whose coach
   was removed. Those who are frozen, or whose period or punch card is over, are listed only while the coach still sees a warning about them,
   which must stay up to date.
     active_since  when the trainee joined or came back from a freeze: silence counts from then
     alert         the coach's warning about the present silence */
create or replace function signs_of_life() returns table (
  email text, name text, gender text, coach_email text, coach_name text, goal text, active_since timestamptz,
  last_seen timestamptz, workout date, food date, weigh_in date, message_at timestamptz, message_by text, alert bigint
)
language plpgsql stable security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
#variable_conflict use_column
begin
  return query select c.email, c.name, c.gender, c.coach_email, coaches.name, c.goal,
    greatest(c.created_at, c.unfrozen_at, (c.frozen_until + 1)::timestamptz), c.last_seen,
    greatest((select max(log_date) from workout_logs where client_email = c.email), (
      select max(s.slot_start)::date from studio_bookings b join studio_slots s on s.id = b.slot_id
      where b.client_email = c.email and b.status <> 'cancelled' and b.attended is not false
        and s.status <> 'cancelled' and s.slot_start <= now())),
    (select max(log_date) from food_logs where client_email = c.email),
    (select max(date) from progress_entries where client_email = c.email),
    newest.created_at, newest.sender_email,
    (select max(id) from churn_alerts a
     where a.client_email = c.email and a.coach_email = c.coach_email and status <> 'over')
  from clients c
  left join coaches on coaches.email = c.coach_email
  left join lateral (
    select m.created_at, sender_email from messages m
    where m.client_email = c.email and m.coach_email = c.coach_email and not is_automatic
    order by m.created_at desc limit 1) newest on true
  where not c.is_asked and private.is_coach(c.coach_email)
    -- Somebody who came from another coach may have no period yet.
    and (case when private.has_period(c) then c.coaching_end >= current_date
      else c.client_type is distinct from 'studio' or c.sessions_remaining > 0 end
      and coalesce(c.frozen_until < current_date, true) or exists (
      select from churn_alerts a where (a.client_email, a.coach_email, status) = (c.email, c.coach_email, 'new')));
end $$;
create index if not exists idx_churn_alerts_client on churn_alerts (client_email, created_at);

/* Warns a coach about a trainee who may leave, with an alert and a notification. Returns the alert's id, or null if the
   coach was already warned about this silence. */
create or replace function add_churn_alert(p_client text, p_score int, p_reasons text[], p_message text) returns bigint
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  trainee clients;
  alert   bigint;
begin
  perform pg_advisory_xact_lock(hashtextextended('churn alert ' || p_client, 0));
  select * into trainee from clients where email = p_client and coach_email <> '';
  if not found or exists (
    select from churn_alerts
    where client_email = p_client and coach_email = trainee.coach_email and status <> 'over') then
    return null;
  end if;
  insert into churn_alerts (coach_email, client_email, client_name, risk_score, reasons, suggested_message)
  values (trainee.coach_email, p_client, private.shown_name(trainee.name, p_client), p_score, p_reasons, p_message)
  returning id into alert;
  insert into coach_notifications (coach_email, client_email, client_name, data)
  values (trainee.coach_email, p_client, private.shown_name(trainee.name, p_client), jsonb_build_object(
    'kind', 'churn_risk', 'score', p_score, 'reasons', p_reasons, 'alert_id', alert));
  return alert;
end $$;
grant execute on function signs_of_life(), add_churn_alert(text, int, text[], text) to server;
