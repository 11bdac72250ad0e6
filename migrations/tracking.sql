-- What trainees measure and tick off: weight, circumferences, photos, steps, habits, cardio and the weekly check-in.
-- Dates are the trainee's local dates.

-- The weekly check-in. Ratings go from 1 to 10.
create table if not exists checkins (
  id            bigint generated always as identity primary key,
  client_email  text not null,
  coach_email   text,
  week_date     date not null,                         -- Monday of the week
  energy_level  int,
  sleep_quality int,
  motivation    int,
  adherence     int,
  notes         text,
  weight        numeric,
  photo_count   smallint,
  submitted_at  timestamptz not null default now(),
  created_at    timestamptz not null default now(),
  unique (client_email, week_date)
);
call private.people_write('checkins');

create policy ci_sel on checkins for select to signed_in using (
  client_email = (select caller_email()) or client_email in (select my_trainees()) or (select is_admin()));

create policy ci_own_ins on checkins for insert to signed_in with check (
  client_email = (select caller_email()));

-- Weigh-ins, one row a day. The trainee and the coach share the row, so each sends only the columns that they fill in.
create table if not exists progress_entries (
  id           uuid primary key default gen_random_uuid(),
  client_email text not null,
  coach_email  text not null,                          -- '' if the trainee has none
  date         date not null,
  weight       numeric(5,2),
  body_fat_pct numeric(5,2),
  notes        text,
  measurements jsonb,                                  -- circumferences that the trainee measured, in cm
  entry_type   text constraint progress_entries_entry_type_chk check (entry_type in ('home', 'meeting')),
  created_at   timestamptz default now(),
  updated_at   timestamptz not null default now(),
  unique (client_email, date)
);
call private.people_write('progress_entries', names => 'coach_email'); -- private.entry_of_coach sets it
create or replace trigger trg_written_state before update on progress_entries
  for each row execute function private.written_now();

create policy pe_own on progress_entries for all to signed_in using (
  client_email = (select caller_email()));

create policy pe_coach on progress_entries for all to signed_in using (
  client_email in (select my_trainees()) or (select is_admin()));

-- Former coaches can still read the weigh-ins from their time, but can't delete them: most are the trainee's own.
create policy pe_former_sel on progress_entries for select to signed_in using (coach_email = (select as_coach()));

/* Sets the row's coach, whatever was sent. A row that named an unrelated coach would be shown to that coach. */
create or replace function private.entry_of_coach() returns trigger
language plpgsql set search_path = public, pg_temp as $$
begin
  new.coach_email := case
    when new.client_email = caller_email() then coalesce(my_coach(), '')
    when tg_op = 'UPDATE' and new.coach_email = old.coach_email then old.coach_email
    else caller_email() end;
  return new;
end $$;

create or replace trigger trg_entry_of_coach before insert or update of coach_email on progress_entries
  for each row when (current_user = 'signed_in') execute function private.entry_of_coach();

-- Refuses a day that has begun nowhere on Earth yet. People can weigh themselves while it is still yesterday in Israel.
create or replace trigger trg_refuse_future_day before insert or update of date on progress_entries
  for each row when (current_user = 'signed_in' and new.date > (now() at time zone 'Pacific/Kiritimati')::date)
  execute function private.refuse_row('התאריך הזה עוד לא הגיע. בדוק אותו ונסה שוב.');

/* Copies the newest weigh-in to the trainee's `current_weight`, whoever entered it. A weight entered in a form stays
   until the next weigh-in; correcting an older day doesn't replace it. */
create or replace function private.follow_weight() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  before constant progress_entries := case when tg_op <> 'INSERT' then old end;
  after  constant progress_entries := case when tg_op <> 'DELETE' then new end;
  person constant text := coalesce(after.client_email, before.client_email);
  newest progress_entries;
begin
  if (before.date, before.weight) is not distinct from (after.date, after.weight) then return null; end if;
  select * into newest from progress_entries
  where client_email = person and weight > 0 order by date desc limit 1;
  if newest.date <= greatest(
    case when before.weight > 0 then before.date end, case when after.weight > 0 then after.date end) then
    update clients set current_weight = newest.weight
    where email = person and current_weight is distinct from newest.weight
      and not is_asked; -- the coach who asks sees this row
  end if;
  return null;
end $$;

create or replace trigger trg_follow_weight after insert or delete or update of date, weight on progress_entries
  for each row execute function private.follow_weight();

-- Circumferences that the coach measured, in cm.
create table if not exists body_measurements (
  id              bigint generated always as identity primary key,
  client_email    text not null,
  coach_email     text,
  date            date not null,
  notes           text,
  shoulders       numeric,
  chest           numeric,
  right_arm_relax numeric,
  right_arm_flex  numeric,
  left_arm_relax  numeric,
  left_arm_flex   numeric,
  right_quad      numeric,
  left_quad       numeric,
  right_ham       numeric,
  left_ham        numeric,
  waist           numeric,
  hips            numeric,                             -- only for women
  updated_at      timestamptz not null default now(),
  unique (client_email, date)
);
call private.people_write('body_measurements');
create or replace trigger trg_sign_as_coach before insert on body_measurements
  for each row when (current_user = 'signed_in') execute function private.sign_as_coach();
create or replace trigger trg_written_state before update on body_measurements
  for each row execute function private.written_now();

create policy bm_own_sel on body_measurements for select to signed_in using (
  client_email = (select caller_email()));

create policy bm_coach on body_measurements for all to signed_in
  using (coach_email = (select caller_email()) or client_email in (select my_trainees()) or (select is_admin()))
  with check (client_email in (select my_trainees()) or (select is_admin()));

-- One row per set of photos. The files are in the bucket body-photos.
create table if not exists body_photos (
  id           bigint generated always as identity primary key,
  client_email text not null,
  coach_email  text,
  photo_paths  text[],
  source       text,                                   -- client, checkin; empty: taken for a photo-based plan
  measurements jsonb,
  weak_points  jsonb,
  uploaded_at  timestamptz not null default now()
);
create index if not exists idx_body_photos on body_photos (client_email, uploaded_at desc);
call private.people_write('body_photos');

create policy bp_sel on body_photos for select to signed_in using (
  client_email = (select caller_email()) or client_email in (select my_trainees()) or (select is_admin()));

create policy bp_ins on body_photos for insert to signed_in with check (
  client_email = (select caller_email()) or client_email in (select my_trainees()) or (select is_admin()));

/* Removes one of the caller's own photos from all their sets, with its file. A set without photos goes too, unless the
   coach's measurements are in it. Returns false if there was no such photo. */
create or replace function remove_photo(p_path text) returns boolean
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  me constant text := private.must_be_signed_in();
begin
  update body_photos set photo_paths = array_remove(photo_paths, p_path)
  where client_email = me and p_path = any (photo_paths);
  if not found then return false; end if;
  delete from body_photos
  where client_email = me and photo_paths = '{}' and num_nonnulls(measurements, weak_points) = 0;
  delete from storage.files where bucket = 'body-photos' and path = p_path and starts_with(path, me || '/');
  return true;
end $$;
grant execute on function remove_photo(text) to signed_in;

-- Steps that the phone counted.
create table if not exists daily_steps (
  client_email text not null,
  date         date not null,
  steps        int,
  source       text,                                   -- sensor, health, manual
  updated_at   timestamptz default now(),
  primary key (client_email, date)
);
call private.people_write('daily_steps');

create policy ds_own on daily_steps for all to signed_in using (
  client_email = (select caller_email()));

create policy ds_coach_sel on daily_steps for select to signed_in using (
  client_email in (select my_trainees()) or (select is_admin()));

-- Steps entered by hand for the records boards. Coaches can take part too, under their own address.
create table if not exists steps_logs (
  client_email text not null,
  log_date     date not null,
  steps        int,
  updated_at   timestamptz not null default now(),
  primary key (client_email, log_date)
);
create index if not exists idx_steps_logs_date on steps_logs (log_date);
call private.people_write('steps_logs');
create or replace trigger trg_written_state before update on steps_logs
  for each row execute function private.written_now();

create policy sl_own on steps_logs for all to signed_in using (
  client_email = (select caller_email()) or (select is_admin()));

create policy sl_coach_sel on steps_logs for select to signed_in using (
  client_email in (select my_trainees()));

create table if not exists daily_habits (
  client_email text not null,
  date         date not null,
  water        boolean not null default false,
  nutrition    boolean not null default false,
  sleep        boolean not null default false,
  activity     boolean not null default false,
  mood         int,                                    -- 1 to 5
  sleep_hours  numeric,
  updated_at   timestamptz not null default now(),
  constraint idx_daily_habits_client primary key (client_email, date)
);
call private.people_write('daily_habits');

create policy dh_cud on daily_habits for all to signed_in using (
  client_email = (select caller_email()) or (select is_admin()));

create policy dh_sel on daily_habits for select to signed_in using (
  client_email in (select my_trainees()) or client_email in (select studio_trainees()));

-- The cardio timer. A running timer is stored as the moment when it was started, so that it continues while the app is
-- closed. Readers add the time since then.
create table if not exists daily_cardio (
  client_email  text not null,
  date          date not null,
  seconds       int not null default 0,
  minutes       int generated always as (seconds / 60) stored,
  running_since timestamptz,
  updated_at    timestamptz not null default now(),
  constraint idx_daily_cardio_client primary key (client_email, date)
);
call private.people_write('daily_cardio');

create policy dc_cud on daily_cardio for all to signed_in using (
  client_email = (select caller_email()) or (select is_admin()));

create policy dc_sel on daily_cardio for select to signed_in using (
  client_email in (select my_trainees()) or client_email in (select studio_trainees()));
