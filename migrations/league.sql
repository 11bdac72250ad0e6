-- The numbers behind the monthly league of a coach's team.

/* Adds up what each of these people logged from one day until another, for their team's league. `trained` holds the days
   with a workout. The database counts, because one member's long rows could fill the server's memory. */
create or replace function league_sums(p_people text[], p_from date, p_until date) returns table (
  email text, workouts int, trained date[], volume float8, nutri_days int, checkins int, prs int, steps float8
)
language sql stable security definer set search_path = public, pg_temp as $$
  -- Records count in the month of their workout, like its volume.
  select person, w.workouts, w.trained, w.volume,
    (select count(distinct log_date)::int from food_logs
     where client_email = person and log_date >= p_from and log_date < p_until),
    (select count(*)::int from checkins
     where client_email = person and week_date >= p_from and week_date < p_until),
    w.prs,
    (select coalesce(sum(s.steps), 0)::float8 from daily_steps s
     where client_email = person and date >= p_from and date < p_until)
  from unnest(p_people) person
  cross join lateral (
    select count(*)::int as workouts, coalesce(array_agg(distinct log_date), '{}') as trained,
           coalesce(sum(total_volume), 0)::float8 as volume,
           coalesce(sum(
             case jsonb_typeof(notice -> 'prs') when 'array' then jsonb_array_length(notice -> 'prs') end), 0)::int as prs
    from workout_logs where client_email = person and log_date >= p_from and log_date < p_until) w
$$;
grant execute on function league_sums(text[], date, date) to server;
