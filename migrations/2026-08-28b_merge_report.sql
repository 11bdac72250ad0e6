-- A trainee pressed "finish" in the middle of a workout and went on: his coach makes one log of the parts.
-- Nothing but what was logged gets in, and the answer tells what was done.

create or replace function merge_workout_logs(p_ids bigint[]) returns jsonb
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  base      workout_logs;
  found_ids int;
  people    int;
  merged    jsonb;
  minutes   numeric;
  remarks   text;
  volume    numeric;
  deleted   int;
begin
  perform private.must_be_signed_in();
  if coalesce(cardinality(p_ids), 0) < 2 then
    raise exception 'צריך לפחות שני אימונים למיזוג';
  end if;

  -- Locked before they are read: a set that the trainee saves meanwhile waits, and is not lost.
  perform from workout_logs where id = any (p_ids) order by id for update;
  select count(*), count(distinct client_email) into found_ids, people from workout_logs where id = any (p_ids);
  if found_ids <> cardinality(p_ids) then
    raise exception 'חלק מהאימונים לא נמצאו';
  elsif people > 1 then
    raise exception 'האימונים אינם של אותו מתאמן';
  end if;

  select * into base from workout_logs where id = any (p_ids) order by log_date, created_at, id limit 1;
  perform private.must_be_coach_of(base.client_email);

  -- Exercises of one name become one, with all their sets in the order of the workout. One without a name
  -- stays by itself.
  with entries as (
    select exercise, coalesce(exercise ->> 'name', '') as name,
           row_number() over (order by log_date, created_at, id, place) as place
    from workout_logs, jsonb_path_query(exercises, '$[*]') with ordinality as entry (exercise, place)
    where id = any (p_ids)
  ), same as (
    select min(place) as place, jsonb_agg(exercise order by place) as parts
    from entries group by name, case when name = '' then place end
  )
  select coalesce(jsonb_agg(
    parts -> 0 || jsonb_build_object('sets', jsonb_path_query_array(parts, '$[*].sets[*] ? (@ != null)'))
    order by place), '[]') into merged from same;

  -- The app writes "משך אימון: 30 דקות · יעד 45 דקות": minutes are summed, the rest is kept.
  select sum(coalesce(substring(notes from 'משך אימון: *([0-9]+)')::numeric, 0)),
         string_agg(nullif(btrim(regexp_replace(notes, 'משך אימון: *[0-9]+ *דקות *', '', 'g'), ' ·'), ''), ' · '
           order by log_date, created_at, id),
         sum(coalesce(total_volume, 0))
  into minutes, remarks, volume from workout_logs where id = any (p_ids);

  update workout_logs set
    exercises = merged,
    total_volume = volume,
    notes = nullif(concat_ws(' · ', case when minutes > 0 then format('משך אימון: %s דקות', minutes) end, remarks), '')
  where id = base.id;
  delete from workout_logs where id = any (p_ids) and id <> base.id;
  get diagnostics deleted = row_count;

  return jsonb_build_object(
    'base_id', base.id, 'merged', found_ids, 'deleted', deleted,
    'same_day', (select count(*) from workout_logs
                 where client_email = base.client_email and log_date = base.log_date and id <> base.id),
    'log_date', base.log_date, 'day_name', base.day_name);
end $$;
grant execute on function merge_workout_logs(bigint[]) to signed_in;
