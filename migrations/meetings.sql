-- Meetings of a coach, or of a deputy in his own name, with a trainee. They may overlap: the page asks.

create table if not exists coach_meetings (
  id           bigint generated always as identity primary key,
  coach_email  text not null,
  client_email text not null,
  starts_at    timestamptz not null,
  duration_min int not null default 30 check (duration_min between 5 and 480),
  kind         text not null default 'video' check (kind in ('in_person', 'video', 'phone')),
  location     text,                                   -- an address, a link or a number, by kind
  topic        text,
  status       text not null default 'scheduled' check (status in ('scheduled', 'cancelled', 'done')),
  created_at   timestamptz not null default now(),
  updated_at   timestamptz not null default now()
);
create index if not exists idx_meet_client on coach_meetings (client_email, starts_at);
create index if not exists idx_meet_coach on coach_meetings (coach_email, starts_at);
alter table coach_meetings enable row level security;
call private.people_write('coach_meetings');

create or replace function fn_coach_meetings_touch() returns trigger language plpgsql as
$$ begin new.updated_at := now(); return new; end $$;

drop trigger if exists trg_coach_meetings_touch on coach_meetings;
create trigger trg_coach_meetings_touch before update on coach_meetings
  for each row execute function fn_coach_meetings_touch();

drop policy if exists cm_owner on coach_meetings;
create policy cm_owner on coach_meetings for all to signed_in
  using (coach_email = (select caller_email()) or (select is_admin()))
  with check ((select is_admin()) or coach_email = (select caller_email())
    and (client_email in (select my_trainees()) or client_email in (select deputy_trainees())));

drop policy if exists cm_senior_sel on coach_meetings;
create policy cm_senior_sel on coach_meetings for select to signed_in using (
  client_email in (select my_trainees()) and (coach_email, client_email) not in (select * from former_coaches()));

drop policy if exists cm_client_sel on coach_meetings;
create policy cm_client_sel on coach_meetings for select to signed_in using (
  client_email = (select caller_email()));
