-- A managed deload: for some weeks, the trainee lifts a fraction of what they lifted before. Only the first day is stored,
-- and the trainee's app takes the weights from the workouts before it.

create or replace function start_deload(p_client text) returns jsonb
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  first_day jsonb := jsonb_build_object('start_date', to_char(current_date, 'YYYY-MM-DD'));
begin
  perform private.must_be_coach_of(p_client);
  update clients set deload = first_day where email = p_client;
  -- The number of exercises from which the app knows a weight.
  return first_day || jsonb_build_object('exercises', (
    select count(distinct btrim(exercise ->> 'name'))
    from (select exercises from workout_logs where client_email = p_client
          order by log_date desc, created_at desc limit 30) newest,
      jsonb_path_query(exercises, '$[*] ? (exists (@.sets[*].weight ? (@ like_regex "[1-9]" || @ > 0)))') as exercise));
end $$;

create or replace function cancel_deload(p_client text) returns boolean
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform private.must_be_coach_of(p_client);
  update clients set deload = null where email = p_client;
  return true;
end $$;

grant execute on function start_deload(text), cancel_deload(text) to signed_in;
