-- What the system tells people: the coach's bell, pushes, broadcasts and warnings of trainees about to leave.

-- The bell. Its rows are part of the record, so coaches mark them read and only the owner deletes them.
create table if not exists coach_notifications (
  id           bigint generated always as identity primary key,
  coach_email  text not null,                          -- who is told: a coach or the owner
  client_email text,                                   -- whom it is about
  client_name  text,
  read         boolean default false,
  data         jsonb,                                  -- {kind, …}; a finished workout has no kind
  created_at   timestamptz not null default now()
);
create index if not exists idx_coach_notifications on coach_notifications (coach_email, created_at desc);
alter table coach_notifications enable row level security;
call private.people_write('coach_notifications', changes => 'read');

drop policy if exists notif_coach_sel on coach_notifications;
create policy notif_coach_sel on coach_notifications for select to signed_in using (
  coach_email = (select caller_email()));

drop policy if exists notif_coach_upd on coach_notifications;
create policy notif_coach_upd on coach_notifications for update to signed_in using (
  coach_email = (select caller_email()));

drop policy if exists notif_client_ins on coach_notifications;
create policy notif_client_ins on coach_notifications for insert to signed_in with check (
  client_email = (select caller_email()) and coach_email = (select my_coach()));

drop policy if exists notif_admin_sel on coach_notifications;
create policy notif_admin_sel on coach_notifications for select to signed_in using ((select is_admin()));

drop policy if exists notif_admin_del on coach_notifications;
create policy notif_admin_del on coach_notifications for delete to signed_in using ((select is_admin()));

-- One device a person, the latest. Nobody reads another's: pushes are sent by server functions.
create table if not exists push_tokens (
  user_email          text primary key,
  onesignal_player_id text,
  updated_at          timestamptz default now()
);
alter table push_tokens enable row level security;
call private.people_write('push_tokens');

drop policy if exists pt_sel on push_tokens;
create policy pt_sel on push_tokens for select to signed_in using (user_email = (select caller_email()));

drop policy if exists pt_own_ins on push_tokens;
create policy pt_own_ins on push_tokens for insert to signed_in with check (user_email = (select caller_email()));

drop policy if exists pt_own_upd on push_tokens;
create policy pt_own_upd on push_tokens for update to signed_in using (
  user_email = (select caller_email()) or (select is_admin()));

drop policy if exists pt_own_del on push_tokens;
create policy pt_own_del on push_tokens for delete to signed_in using (
  user_email = (select caller_email()) or (select is_admin()));

/* What a device shows is for whoever registered on it last, also when the one before him left without signing out. */
create or replace function private.take_over_device() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  delete from push_tokens where onesignal_player_id = new.onesignal_player_id and user_email <> new.user_email;
  return null;
end $$;

create index if not exists idx_push_tokens_device on push_tokens using hash (onesignal_player_id);
drop trigger if exists trg_take_over_device on push_tokens;
create trigger trg_take_over_device after insert or update of onesignal_player_id on push_tokens
  for each row when (new.onesignal_player_id <> '') execute function private.take_over_device();

-- Messages to all trainees, once or every day. The coach panel sends what is due while it is open.
create table if not exists scheduled_messages (
  id             bigint generated always as identity primary key,
  coach_email    text not null,
  message        text,
  recurring      boolean,
  time_of_day    text,                                 -- HH:MM, of a daily one
  scheduled_time timestamptz,                          -- of a daily one: when it was saved
  sent           boolean not null default false,
  last_sent_date date,
  send_time      text,                                 -- this and the next: of an earlier design, unused
  days_of_week   int[]
);
create index if not exists idx_sched_msgs_coach_time on scheduled_messages (coach_email, scheduled_time);
alter table scheduled_messages enable row level security;
call private.people_write('scheduled_messages');

drop policy if exists sm_coach on scheduled_messages;
create policy sm_coach on scheduled_messages for all to signed_in using (
  coach_email = (select caller_email()) or (select is_admin()));

-- Trainees who seem about to leave, found every day by the churn check.
create table if not exists churn_alerts (
  id                bigint generated always as identity primary key,
  coach_email       text not null,
  client_email      text not null,
  client_name       text,
  risk_score        int,                               -- percent
  reasons           text[],
  suggested_message text,
  status            text not null default 'new',       -- new, sent, dismissed
  created_at        timestamptz not null default now()
);
create index if not exists idx_churn_alerts_coach on churn_alerts (coach_email, status);
create index if not exists idx_churn_alerts_time on churn_alerts (created_at);
alter table churn_alerts enable row level security;
call private.people_write('churn_alerts', changes => 'status');

drop policy if exists churn_coach_sel on churn_alerts;
create policy churn_coach_sel on churn_alerts for select to signed_in using (coach_email = (select caller_email()));

drop policy if exists churn_coach_upd on churn_alerts;
create policy churn_coach_upd on churn_alerts for update to signed_in using (coach_email = (select caller_email()));

drop policy if exists churn_admin on churn_alerts;
create policy churn_admin on churn_alerts for all to signed_in using ((select is_admin()));
