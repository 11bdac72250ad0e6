-- Training: the exercise libraries, the trainees' plans, the workouts that they logged, and their notes on exercises.

-- The exercise library that all coaches share.
create table if not exists exercises (
  id                bigint generated always as identity primary key,
  name              text not null,
  muscle_group      text,
  sub_muscle_group  text,
  secondary_muscles text[],
  equipment         text,
  difficulty        text,
  video_url         text,
  description       text,
  compound          boolean default false              -- counts for the records boards
);
call private.people_write('exercises');
grant select on exercises to guest;

create policy ex_read on exercises for select to guest, signed_in using (true);

create policy ex_write on exercises for all to signed_in using ((select is_admin()));

-- Additions to the shared library: a video of an exercise and how to do it.
create table if not exists custom_exercises (
  id           bigint generated always as identity primary key,
  name         text not null,
  muscle_group text,
  video_url    text,
  cues         text,                                   -- one step per line
  created_at   timestamptz not null default now()
);
call private.people_write('custom_exercises');
grant select on custom_exercises to guest;

create policy "anyone reads custom exercises" on custom_exercises for select to guest, signed_in using (true);

create policy "admin writes custom exercises" on custom_exercises for all to signed_in using (
  (select is_staff()));

-- A coach's own videos. The name must be spelled exactly like the exercise's, because the video is found by it.
create table if not exists coach_exercises (
  id           bigint generated always as identity primary key,
  coach_email  text not null,
  name         text not null,
  muscle_group text,
  video_url    text,
  thumb_url    text,
  cues         text,
  created_at   timestamptz not null default now(),
  updated_at   timestamptz not null default now(),
  constraint idx_coach_ex unique (coach_email, name)
);
call private.people_write('coach_exercises');

create or replace function fn_coach_ex_touch() returns trigger language plpgsql as
$$ begin new.updated_at := now(); return new; end $$;

create or replace trigger trg_coach_ex_touch before update on coach_exercises
  for each row execute function fn_coach_ex_touch();

create policy ce_owner on coach_exercises for all to signed_in using (
  coach_email = (select caller_email()) or (select is_admin()));

-- Without this, trainees would see their coach's exercises but not the videos.
create policy ce_client_sel on coach_exercises for select to signed_in using (
  coach_email = (select my_coach()));

-- One plan per trainee, stored as a whole. Whoever saves it sends the `updated_at` of the plan that they started from,
-- so that nobody overwrites changes they haven't seen. That is why the database sets this time itself.
create table if not exists training_plans (
  client_email text primary key references clients (email) on update cascade on delete cascade,
  plan         jsonb,                                  -- {active: days, archive: blocks}; older rows: a bare list of days
  updated_at   timestamptz not null default now(),
  charges      bigint[]                                -- for its AI work; saving the plan makes them final
);
call private.people_write('training_plans');

create or replace trigger trg_training_plans_written before update of plan on training_plans
  for each row execute function private.written_now();

create policy tp_own_sel on training_plans for select to signed_in using (
  client_email = (select caller_email()));

create policy tp_coach on training_plans for all to signed_in using (
  client_email in (select my_trainees()) or (select is_admin()));

-- The plans without their archives, which grow with every replaced plan: after two years, up to a megabyte each. For pages
-- that only read the active days. It uses the reader's rights.
create or replace view active_plans with (security_invoker = true) as
select client_email, case jsonb_typeof(plan) when 'object' then plan - 'archive' else plan end as plan, updated_at
from training_plans;

-- Plans and menus that a coach keeps for reuse.
create table if not exists plan_templates (
  id          bigint generated always as identity primary key,
  coach_email text not null,
  kind        text not null,                           -- training, nutrition
  name        text not null,
  plan        jsonb not null,
  created_at  timestamptz not null default now()
);
create index if not exists idx_plan_templates on plan_templates (coach_email, kind, created_at desc);
call private.people_write('plan_templates');

create policy pt_all on plan_templates for all to signed_in using (
  coach_email = (select caller_email()) or (select is_admin()));

-- One row per finished workout. Only the trainee can write here. A coach can merge the parts of one workout with
-- merge_workout_logs.
create table if not exists workout_logs (
  id           bigint generated always as identity primary key,
  client_email text not null,
  log_date     date not null,                          -- the trainee's local date
  day_name     text,
  exercises    jsonb,                                  -- [{name, sets: […]}], see domain/training/logged-set.ts
  notes        text,                                   -- "משך אימון: 55 דקות · יעד 50 דקות"
  minutes      int,                                    -- whole minutes of training, without long breaks
  total_volume numeric,                                -- kg
  created_at   timestamptz not null default now(),
  -- When the workout started, by the trainee's clock. This identifies the workout: if an answer gets lost after the row
  -- was stored, the app saves the workout again and updates the same row. Merged logs have no start.
  started_at   timestamptz,
  -- Counts the saved states of a workout. The trainee can go on after "finish", and an older state may arrive last.
  version      int,
  notice       jsonb                                   -- what the coach's notification tells (notices.sql)
);
create unique index if not exists idx_workout_logs_once on workout_logs (client_email, started_at);
create index if not exists idx_workout_logs on workout_logs (client_email, log_date desc, created_at desc);
call private.people_write('workout_logs');

create or replace function private.keep_newer_log() returns trigger language plpgsql as
$$ begin return case when new.version < old.version then null else new end; end $$;
create or replace trigger trg_keep_newer_log before update of version on workout_logs
for each row execute function private.keep_newer_log();

create policy wl_own on workout_logs for all to signed_in using (
  client_email = (select caller_email()));

create policy wl_coach_sel on workout_logs for select to signed_in using (
  client_email in (select my_trainees()) or (select is_admin()));

/* Returns a trainee's workouts with these exercises, newest first: the last ten of each, however long ago. */
create or replace function workouts_with(p_client text, p_exercises text[]) returns setof workout_logs
language sql stable set search_path = public, pg_temp as $$
  with done as (
    select distinct id, log_date, created_at, btrim(name #>> '{}') as name
    from workout_logs, jsonb_path_query(exercises, '$[*].name') as name
    where client_email = p_client and btrim(name #>> '{}') = any (p_exercises)
  ), numbered as (
    select id, row_number() over (partition by name order by log_date desc, created_at desc) as place from done
  )
  select * from workout_logs where id in (select id from numbered where place <= 10)
  order by log_date desc, created_at desc
$$;
grant execute on function workouts_with(text, text[]) to signed_in;

-- What trainees noted about an exercise, and their coach's reply.
create table if not exists exercise_notes (
  id             bigint generated always as identity primary key,
  client_email   text not null,
  exercise_key   text not null,                        -- the trimmed name: notes follow the exercise through all workouts
  exercise_name  text,
  note           text not null,
  kind           text not null default 'note',         -- note, target, pr, pain
  done           boolean not null default false,       -- a target that was reached
  coach_reply    text,
  coach_reply_at timestamptz,
  created_at     timestamptz not null default now(),
  entry          uuid
);
-- For a record: the start of its workout. The note is deleted with it.
alter table exercise_notes add column if not exists started_at timestamptz;
create index if not exists exercise_notes_client_ex_idx
  on exercise_notes (client_email, exercise_key, created_at desc);
create index if not exists exercise_notes_pains on exercise_notes (client_email, created_at desc) where kind = 'pain';
create unique index if not exists idx_exercise_notes_once on exercise_notes (client_email, entry);
call private.people_write('exercise_notes');

create policy "client manages own ex-notes" on exercise_notes for all to signed_in using (
  client_email = (select caller_email()));

create policy "coach reads clients ex-notes" on exercise_notes for select to signed_in using (
  client_email in (select my_trainees()) or client_email in (select my_studio_members()));

create policy "coach replies clients ex-notes" on exercise_notes for update to signed_in using (
  client_email in (select my_trainees()) or client_email in (select my_studio_members()));

/* Returns the newest pain notes that the caller may read. It looks them up trainee by trainee, because a search by time
   would go through everybody else's notes too. */
create or replace function recent_pains(p_since timestamptz) returns setof exercise_notes
language sql stable set search_path = public, pg_temp as $$
  select pain.*
  from (select my_trainees() union select my_studio_members() union select deputy_trainees()) as mine (email)
  cross join lateral (
    select * from exercise_notes
    where client_email = mine.email and kind = 'pain' and created_at >= p_since
    order by created_at desc limit 15) as pain
  order by pain.created_at desc limit 15
$$;
grant execute on function recent_pains(timestamptz) to signed_in;

/* Merges several logs into one, for a trainee who pressed "finish" in the middle of a workout and went on. Only the
   trainee's coach may do this. Returns what was merged. */
create or replace function merge_workout_logs(p_ids bigint[]) returns jsonb
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  base      workout_logs;
  found_ids int;
  people    int;
  merged    jsonb;
  total     int;                                       -- minutes
  remarks   text;
  volume    numeric;
  deleted   int;
begin
  perform private.must_be_signed_in();
  if coalesce(cardinality(p_ids), 0) < 2 then
    raise exception 'צריך לפחות שני אימונים למיזוג';
  end if;

  -- Locks the logs before reading them, so that a set that the trainee saves right now waits and isn't lost.
  perform from workout_logs
  where id = any (p_ids) and (client_email in (select my_trainees()) or is_admin()) order by id for update;
  select count(*), count(distinct client_email) into found_ids, people from workout_logs where id = any (p_ids);
  if found_ids <> cardinality(p_ids) then
    raise exception 'חלק מהאימונים לא נמצאו';
  elsif people > 1 then
    raise exception 'האימונים אינם של אותו מתאמן';
  end if;

  select * into base from workout_logs where id = any (p_ids) order by log_date, created_at, id limit 1;
  perform private.must_be_coach_of(base.client_email);

  -- Exercises with the same name become one, with all their sets in the order of the workout. Exercises without a name
  -- stay separate.
  with entries as (
    select exercise, coalesce(exercise ->> 'name', '') as name,
           row_number() over (order by log_date, created_at, id, index) as index
    from workout_logs, jsonb_path_query(exercises, '$[*]') with ordinality as entry (exercise, index)
    where id = any (p_ids)
  ), same as (
    select min(index) as index, jsonb_agg(exercise order by index) as parts
    from entries group by name, case when name = '' then index end
  )
  select coalesce(jsonb_agg(
    parts -> 0 || jsonb_build_object('sets', jsonb_path_query_array(parts, '$[*].sets[*] ? (@ != null)'))
    order by index), '[]') into merged from same;

  -- The notes of each part begin with its minutes. These are added up, and the rest is kept.
  select sum(log.minutes),
         string_agg(
           nullif(btrim(replace(coalesce(notes, ''), format('משך אימון: %s דקות', log.minutes), ''), ' ·'), ''),
           ' · ' order by log_date, created_at, id),
         sum(coalesce(total_volume, 0))
  into total, remarks, volume from workout_logs log where id = any (p_ids);

  -- The merged log has no start time, so that a phone that saves one of its parts again doesn't overwrite all of them.
  update workout_logs set
    started_at = null,
    exercises = merged,
    total_volume = volume,
    minutes = total,
    notes = nullif(concat_ws(' · ', case when total > 0 then format('משך אימון: %s דקות', total) end, remarks), ''),
    notice = coalesce(notice, '{}') || jsonb_build_object('prs', (
      select coalesce(jsonb_agg(pr), '[]')
      from workout_logs, jsonb_path_query(notice, '$.prs[*]') pr where id = any (p_ids)))
  where id = base.id;
  update group_messages set log_id = base.id where log_id = any (p_ids);
  update coach_notifications set data = data || jsonb_build_object('log_id', base.id)
  where client_email = base.client_email and data ->> 'log_id' = any (p_ids::text[]);
  update exercise_notes set started_at = null
  where client_email = base.client_email and started_at in (select started_at from workout_logs where id = any (p_ids));
  delete from workout_logs where id = any (p_ids) and id <> base.id;
  get diagnostics deleted = row_count;

  return jsonb_build_object(
    'base_id', base.id, 'merged', found_ids, 'deleted', deleted,
    'same_day', (select count(*) from workout_logs
                 where client_email = base.client_email and log_date = base.log_date and id <> base.id),
    'log_date', base.log_date, 'day_name', base.day_name);
end $$;
grant execute on function merge_workout_logs(bigint[]) to signed_in;
