-- A managed deload: for some weeks, the trainee lifts a fraction of what they could lift on the day it began. That day's
-- weights are stored, because the lighter weights logged during the deload would lower each following week.

/* Returns what the trainee can lift now: for each exercise, the best working set of its last three appearances in the
   logs. With three, a single bad day doesn't count. */
create or replace function private.lifts_now(p_client text) returns jsonb
language sql stable set search_path = public, pg_temp as $$
  with logs as (
    select exercises, row_number() over (order by log_date desc, created_at desc) as age
    from workout_logs where client_email = p_client
    order by age limit 40
  ), entries as (
    select btrim(exercise ->> 'name') as name, age, index, (
      select max(case when weight ~ '^[0-9]+(\.[0-9]+)?$' then weight::numeric end)
      from jsonb_path_query(exercise, '$.sets[*]') as performed, coalesce(performed ->> 'weight', '') as weight
      where coalesce(performed ->> 'set_type', '') not in ('warm_up', 'warmup', 'warm')) as best
    from logs, jsonb_path_query(exercises, '$[*]') with ordinality as entry (exercise, index)
  ), appearances as (
    select name, best, row_number() over (partition by name order by age, index) as appearance
    from entries where name <> '' and best > 0
  ), lifts as (
    select name, max(best) as best from appearances where appearance <= 3 group by name
  )
  select coalesce(jsonb_object_agg(name, best), '{}') from lifts
$$;

create or replace function start_deload(p_client text) returns jsonb
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  today text := to_char(current_date, 'YYYY-MM-DD');
  lifts jsonb;
begin
  perform private.must_be_coach_of(p_client);
  lifts := private.lifts_now(p_client);
  update clients set deload = jsonb_build_object('start_date', today, 'anchor', lifts) where email = p_client;
  return jsonb_build_object(
    'start_date', today, 'exercises', (select count(*) from jsonb_object_keys(lifts)), 'anchor', lifts);
end $$;

create or replace function cancel_deload(p_client text) returns boolean
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform private.must_be_coach_of(p_client);
  update clients set deload = null where email = p_client;
  return true;
end $$;

grant execute on function start_deload(text), cancel_deload(text) to signed_in;
