-- A trainee's meetings with their coach or with a deputy. Meetings may overlap: the page asks before it books one.

create table if not exists coach_meetings (
  id           bigint generated always as identity primary key,
  coach_email  text not null,
  client_email text not null,
  starts_at    timestamptz not null,
  duration_min int not null default 30 check (duration_min between 5 and 480),
  kind         text not null default 'video' check (kind in ('in_person', 'video', 'phone')),
  location     text,                                   -- an address, a link or a phone number, by kind
  topic        text,
  status       text not null default 'scheduled' check (status in ('scheduled', 'cancelled', 'done')),
  created_at   timestamptz not null default now(),
  updated_at   timestamptz not null default now()
);
create index if not exists idx_meet_client on coach_meetings (client_email, starts_at);
create index if not exists idx_meet_coach on coach_meetings (coach_email, starts_at);
call private.people_write('coach_meetings', a_day => 1000);

create or replace function fn_coach_meetings_touch() returns trigger language plpgsql as
$$ begin new.updated_at := now(); return new; end $$;

create or replace trigger trg_coach_meetings_touch before update on coach_meetings
  for each row execute function fn_coach_meetings_touch();

create policy cm_owner on coach_meetings for all to signed_in
  using (coach_email = (select caller_email()) or (select is_admin()))
  with check ((select is_admin()) or coach_email = (select caller_email())
    and (client_email in (select my_trainees()) or client_email in (select deputy_trainees())));

/* Returns when a trainee left an earlier coach. What that person sets later, they set as a deputy of the present coach. */
create or replace function private.left_at(p_client text, p_coach text) returns timestamptz
language sql stable security definer set search_path = public, pg_temp as
$$ select left_at from private.former_coaches where (client_email, coach_email) = (p_client, p_coach) $$;
grant execute on function private.left_at(text, text) to signed_in;

create policy cm_senior_sel on coach_meetings for select to signed_in using (
  client_email in (select my_trainees()) and ((coach_email, client_email) not in (select * from former_coaches())
    or created_at > private.left_at(client_email, coach_email)));

-- The trainee's coach may also cancel a deputy's meeting or mark it as done. Only the deputy can change anything else.
create policy cm_senior_upd on coach_meetings for update to signed_in using (
  client_email in (select my_trainees()) and ((coach_email, client_email) not in (select * from former_coaches())
    or created_at > private.left_at(client_email, coach_email)));

create or replace trigger trg_keep_meeting before update on coach_meetings
  for each row when (current_user = 'signed_in' and old.coach_email <> caller_email() and not is_admin()
    and to_jsonb(new) - '{status,updated_at}'::text[] <> to_jsonb(old) - '{status,updated_at}'::text[])
  execute function private.refuse_row('רק מי שקבע את הפגישה יכול לערוך אותה', '42501');

/* Cancels the upcoming meetings of a trainee whom their coach removed. The former coach could no longer cancel them, and
   the trainee's next coach wouldn't see them. */
create or replace procedure private.cancel_meetings_ahead(old clients)
language sql security definer set search_path = public, pg_temp as $$
  update coach_meetings set status = 'cancelled'
  where client_email = old.email and status = 'scheduled' and starts_at > now()
$$;

create policy cm_client_sel on coach_meetings for select to signed_in using (
  client_email = (select caller_email()));
