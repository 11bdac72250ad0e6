-- What a coach keeps in a trainee's file: notes, the enhancement cycle, the peak week, signed declarations and
-- progress reports.

-- The coach's private diary. Only the coach who wrote a note and the owner can read it, never the trainee or a deputy.
create table if not exists client_notes (
  id           bigint generated always as identity primary key,
  coach_email  text not null,
  client_email text not null,
  body         text not null,
  kind         text not null default 'note',           -- note, call, meeting, decision
  created_at   timestamptz not null default now()
);
create index if not exists idx_client_notes on client_notes (coach_email, client_email, created_at desc);
call private.people_write('client_notes');

create policy cn_all on client_notes for all to signed_in using (
  coach_email = (select caller_email()) or (select is_admin()));

-- The trainee's current enhancement cycle. When it ends or is replaced, it moves to cycle_history.
create table if not exists cycles (
  id           uuid primary key default gen_random_uuid(),
  client_email text not null unique,
  coach_email  text not null,
  status       text not null default 'natural',        -- natural, enhanced, trt, off_cycle, cruise, blast
  goal         text default 'general',
  details      text default '',
  start_date   date,
  compounds    jsonb,                                  -- [{name, dose, inj_per_week}]
  updated_at   timestamptz default now(),
  created_at   timestamptz default now()
);
call private.people_write('cycles');

create table if not exists cycle_history (
  id           uuid primary key default gen_random_uuid(),
  client_email text not null,
  coach_email  text not null,
  status       text not null,
  goal         text,
  details      text,
  start_date   date,
  end_date     timestamptz default now(),
  compounds    jsonb,
  created_at   timestamptz default now()
);
create index if not exists idx_cycle_history on cycle_history (client_email);
call private.people_write('cycle_history');

-- The plan for the seven days before a competition.
create table if not exists peak_week_plans (
  client_email    text primary key,
  coach_email     text,
  peak_week_start date,
  stage_date      date,
  days            jsonb,
  updated_at      timestamptz default now()
);
call private.people_write('peak_week_plans');

/* The week before a competition begins when the trainee's profile says so. Runs with the rights of whoever saves the
   profile. */
create or replace procedure private.move_peak_week(new clients)
language sql set search_path = public, pg_temp as $$
  update peak_week_plans set peak_week_start = new.peak_week_start, stage_date = new.stage_date
  where client_email = new.email
$$;

create or replace trigger trg_sign_as_coach before insert on cycles
  for each row when (current_user = 'signed_in') execute function private.sign_as_coach();
create or replace trigger trg_sign_as_coach before insert on cycle_history
  for each row when (current_user = 'signed_in') execute function private.sign_as_coach();
create or replace trigger trg_sign_as_coach before insert on peak_week_plans
  for each row when (current_user = 'signed_in') execute function private.sign_as_coach();

create policy cy_own_sel on cycles for select to signed_in using (client_email = (select caller_email()));

create policy ch_own_sel on cycle_history for select to signed_in using (client_email = (select caller_email()));

create policy pw_own_sel on peak_week_plans for select to signed_in using (client_email = (select caller_email()));

-- Former coaches can still read and delete what they wrote about a trainee, but can't write anything new. The trainee's
-- next coach can't read a former coach's cycle_history.
create policy cy_coach on cycles for all to signed_in
  using (coach_email = (select caller_email()) or client_email in (select my_trainees()) or (select is_admin()))
  with check (client_email in (select my_trainees()) or (select is_admin()));

create policy ch_coach on cycle_history for all to signed_in
  using (coach_email = (select caller_email()) or (select is_admin())
    or client_email in (select my_trainees()) and (coach_email, client_email) not in (select * from former_coaches()))
  with check (client_email in (select my_trainees()) or (select is_admin()));

create policy pw_coach on peak_week_plans for all to signed_in
  using (coach_email = (select caller_email()) or client_email in (select my_trainees()) or (select is_admin()))
  with check (client_email in (select my_trainees()) or (select is_admin()));

/* Returns what was taken in a cycle, without what only pages need: `id` and empty lines. */
create or replace function private.taken(compounds jsonb) returns text[]
language sql immutable as $$
  select coalesce(array_agg(line order by place), '{}')
  from jsonb_path_query(compounds, '$[*]') with ordinality as one (compound, place)
  cross join lateral (
    select concat_ws(E'\n', compound ->> 'name', compound ->> 'dose', compound ->> 'inj_per_week') as line) said
  where btrim(line, E' \n') <> ''
$$;
grant execute on function private.taken to signed_in;

/* Saves a trainee's cycle. A new status or goal means a new cycle, and so does another start together with other compounds.
   Then the stored one first moves to the history. This compares with the stored cycle, because the coach's page may show an
   older one. Row rules decide who may save. */
create or replace function save_cycle(
  p_client text, p_status text, p_goal text, p_details text, p_start date, p_compounds jsonb
) returns setof cycles
language plpgsql set search_path = public, pg_temp as $$
begin
  return query insert into cycles (client_email, coach_email, status, goal, details, start_date, compounds)
    values (p_client, caller_email(), p_status, p_goal, p_details, p_start, p_compounds)
    on conflict (client_email) do nothing returning *;
  if found then return; end if;

  perform from cycles where client_email = p_client for update; -- a parallel save waits here for the first one
  insert into cycle_history (client_email, coach_email, status, goal, details, start_date, compounds)
    select client_email, caller_email(), status, goal, details, start_date, nullif(compounds, '[]') from cycles
    where client_email = p_client and ((status, goal) is distinct from (p_status, p_goal)
      or start_date is distinct from p_start and private.taken(compounds) not in ('{}', private.taken(p_compounds)));
  return query update cycles set coach_email = caller_email(), status = p_status, goal = p_goal,
      details = p_details, start_date = p_start, compounds = p_compounds, updated_at = now()
    where client_email = p_client returning *;
end $$;

/* Moves the trainee's cycle to the history. Returns no row if the caller may not do this or if it has already ended. */
create or replace function end_cycle(p_client text) returns setof cycle_history
language sql set search_path = public, pg_temp as $$
  with ended as (delete from cycles where client_email = p_client returning *)
  insert into cycle_history (client_email, coach_email, status, goal, details, start_date, compounds)
  select client_email, caller_email(), status, goal, details, start_date, nullif(compounds, '[]') from ended
  returning *
$$;

grant execute on function save_cycle(text, text, text, text, date, jsonb), end_cycle(text) to signed_in;

-- Nobody can change or delete a signed document. The answers are json, because jsonb loses the order of the questions.
create table if not exists signed_documents (
  id             bigint generated always as identity primary key,
  client_email   text not null,
  coach_email    text,
  doc_type       text,                                 -- health_declaration
  full_name      text,
  id_number      text,
  answers        json,                                 -- {question: "כן" or "לא"}
  signature_data text,                                 -- the drawn signature, as a data link
  user_agent     text,                                 -- first 200 characters
  signed_at      timestamptz not null default now()
);
create index if not exists idx_signed_documents on signed_documents (client_email);
call private.people_write('signed_documents', a_day => 50);

create policy sd_sel on signed_documents for select to signed_in using (
  client_email = (select caller_email()) or client_email in (select my_trainees()) or (select is_admin()));

create policy sd_own_ins on signed_documents for insert to signed_in with check (
  client_email = (select caller_email()));

/* Tells the coach of a declaration that answers a question with "כן". */
create or replace function private.tell_of_declaration() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  insert into coach_notifications (coach_email, client_email, client_name, data)
  select my_coach(), email, private.shown_name(name, email),
    jsonb_build_object('kind', 'health_declaration', 'document_id', new.id, 'yes', yes)
  from clients, (
    select jsonb_agg(question) as yes from json_each_text(case json_typeof(new.answers) when 'object' then new.answers end)
      as asked (question, answer) where answer = 'כן') declared
  where email = new.client_email and my_coach() is not null and yes is not null;
  return null;
end $$;

create or replace trigger trg_tell_of_declaration after insert on signed_documents
  for each row when (current_user = 'signed_in') execute function private.tell_of_declaration();

-- Progress reports that the coach approved and sent to the trainee.
create table if not exists client_ai_reports (
  id           bigint generated always as identity primary key,
  coach_email  text not null,
  client_email text not null,
  content      text,
  sent_at      timestamptz not null default now()
);
create index if not exists idx_client_ai_reports on client_ai_reports (client_email);
call private.people_write('client_ai_reports');
create or replace trigger trg_sign_as_coach before insert on client_ai_reports
  for each row when (current_user = 'signed_in') execute function private.sign_as_coach();

create policy ar_coach_sel on client_ai_reports for select to signed_in using (
  client_email in (select my_trainees()) and (coach_email, client_email) not in (select * from former_coaches())
  or (select is_admin()));

create policy ar_coach_ins on client_ai_reports for insert to signed_in with check (
  client_email in (select my_trainees()) or (select is_admin()));

-- Deputies read all this of the trainees whom they see, but only what the trainee's present coach wrote in the history and
-- the reports.
do $$
declare
  care text;
begin
  foreach care in array '{
    training_plans, workout_logs, exercise_notes, nutrition_plans, checkins, progress_entries, body_measurements,
    body_photos, steps_logs, daily_habits, daily_cardio, cycles, peak_week_plans, signed_documents, cycle_history,
    client_ai_reports}'::text[]
  loop
    execute format('drop policy if exists dep_sel_%1$s on %1$s', care);
    execute format('create policy dep_sel_%1$s on %1$s for select to signed_in using (%2$s)', care,
      case when care in ('cycle_history', 'client_ai_reports')
        then '(coach_email, client_email) in (select * from deputy_threads())'
      else 'client_email in (select deputy_trainees())' end);
  end loop;
end $$;
