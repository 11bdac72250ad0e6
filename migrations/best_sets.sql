-- The records boards: each trainee's best set under each exercise name. The boards read this table, because nobody may
-- read another trainee's logs, and a large team has too many logs for a page.

create table if not exists best_sets (
  client_email  text not null references clients (email) on update cascade on delete cascade,
  exercise_name text not null,                         -- as logged: pages know which names mean the same exercise
  weight        text not null,                         -- as typed, like the repetitions
  reps          text not null,
  kilos         double precision not null,             -- the number that `weight` begins with
  orm           double precision not null,             -- estimated weight for one repetition, in kg
  log_date      date not null,
  primary key (client_email, exercise_name)
);
create index if not exists idx_best_sets on best_sets (exercise_name, orm desc, kilos desc, log_date desc, client_email);

create policy bs_own_sel on best_sets for select to signed_in using (client_email = (select caller_email()));

-- Whose people have logged an exercise: those of one coach ('' if they have none), or null for several. The board `all` has
-- the exercises of the platform's libraries, and these. Otherwise one coach could fill it with invented ones.
create table if not exists private.logged_exercises (
  name        text primary key,
  coach_email text
);
create index if not exists idx_logged_by_several on private.logged_exercises (name) where coach_email is null;

/* Notes the exercises of these trainees. Locks those that are noted already, so that private.clear_old doesn't delete them
   before their best sets are committed. */
create or replace function private.note_exercises(p_trainees text[]) returns void
language sql as $$
  insert into private.logged_exercises as known (name, coach_email)
  select exercise_name, case when min(coach) = max(coach) then min(coach) end
  from best_sets
  join (select email, coalesce(coach_email, '') as coach from clients) trainee on email = client_email
  where client_email = any (p_trainees) and not exists (
    select from private.logged_exercises k where k.name = exercise_name and (k.coach_email is null or k.coach_email = coach)
    for key share)
  group by exercise_name order by exercise_name        -- the same order for all, or two at once could deadlock
  on conflict (name) do update set coach_email = null where known.coach_email is distinct from excluded.coach_email
$$;
call private.fill_later('exercises know whose people log them', each => 'clients',
  portion => 'select private.note_exercises($1)');

/* Updates the best sets with the sets of these logs. Weights and repetitions are typed text, of which only a number at
   the start counts. No text may cause an error, or the workout couldn't be saved. The estimate is computed in the same
   steps as on the pages (`oneRepMax`). */
create or replace function private.add_best_sets(p_logs bigint[]) returns void
language sql as $$
  insert into best_sets (client_email, exercise_name, weight, reps, kilos, orm, log_date)
  select distinct on (client_email, exercise_name) client_email, exercise_name, weight, reps, kilos, orm, log_date
  from workout_logs log
  join clients on clients.email = log.client_email
  cross join jsonb_path_query(exercises, '$[*]') as exercise
  cross join jsonb_path_query(exercise, '$.sets[*]') as logged
  cross join lateral (select
    exercise ->> 'name' as exercise_name, logged ->> 'weight' as weight, logged ->> 'reps' as reps) typed
  cross join lateral (select
    substring(weight from '^\s*([+-]?(?:[0-9]{1,30}(?:\.[0-9]{0,30})?|\.[0-9]{1,30}))')::double precision as kilos,
    substring(reps from '^\s*\+?([0-9]{1,30})')::double precision as times) number
  cross join lateral (select floor(kilos * (1 + times / 30) * 10 + 0.5) / 10 as orm) estimate
  where log.id = any (p_logs) and times > 0 and orm <> 0 and exercise_name <> '' and length(exercise_name) <= 300
  order by client_email, exercise_name, orm desc, kilos desc, log_date desc
  on conflict (client_email, exercise_name) do update set
    weight = excluded.weight, reps = excluded.reps, kilos = excluded.kilos, orm = excluded.orm,
    log_date = excluded.log_date
  where (excluded.orm, excluded.kilos, excluded.log_date) > (best_sets.orm, best_sets.kilos, best_sets.log_date);

  -- Each trainee has 1,000 exercises at most, the latest: one workout can name hundreds that nobody has heard of.
  delete from best_sets b using (
    select more.client_email, more.exercise_name
    from (select distinct client_email from workout_logs where id = any (p_logs)) person
    cross join lateral (
      select * from best_sets own where own.client_email = person.client_email
      order by log_date desc, exercise_name offset 1000) more) beyond
  where (b.client_email, b.exercise_name) = (beyond.client_email, beyond.exercise_name);

  select private.note_exercises(array(select distinct client_email from workout_logs where id = any (p_logs)))
$$;

/* Keeps the best sets up to date. A new log can only improve them. After any other change, they are computed again from
   all logs of the trainees concerned: when logs are merged, deleted, corrected, or moved to a new address. */
create or replace function private.keep_best_sets() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  people text[];
begin
  if tg_op = 'INSERT' then
    perform private.add_best_sets(array(select id from new_rows));
    return null;
  elsif tg_op = 'DELETE' then
    people := array(select distinct client_email from old_rows);
  else
    people := array(
      select distinct person
      from old_rows o join new_rows n using (id), unnest(array[o.client_email, n.client_email]) as person
      where (o.client_email, o.log_date, o.exercises) is distinct from (n.client_email, n.log_date, n.exercises)
        and num_nonnulls(o.exercises, n.exercises) > 0);
  end if;
  delete from best_sets where client_email = any (people);
  perform private.add_best_sets(array(select id from workout_logs where client_email = any (people)));
  return null;
end $$;

create or replace trigger trg_best_sets_insert after insert on workout_logs
  referencing new table as new_rows for each statement execute function private.keep_best_sets();
create or replace trigger trg_best_sets_update after update on workout_logs
  referencing old table as old_rows new table as new_rows for each statement execute function private.keep_best_sets();
create or replace trigger trg_best_sets_delete after delete on workout_logs
  referencing old table as old_rows for each statement execute function private.keep_best_sets();

/* Finds the best sets of a trainee who comes to a new coach, because trainees keep their logs. */
create or replace procedure private.find_best_sets(new clients)
language sql security definer set search_path = public, pg_temp as
$$ select private.add_best_sets(array(select id from workout_logs where client_email = new.email)) $$;

-- The boards. They show other people's names, never their addresses.

/* Returns whether a trainee has a coach, and with the coach a team. Self-serve trainees and applicants have none: their
   row only names the platform's owner. */
create or replace function private.is_coached(c clients) returns boolean
language sql stable as $$
  select coalesce(c.coach_email, '') <> '' and c.client_type is distinct from 'freelancer' and private.trains(c)
    and (c.coach_email <> c.email or private.is_coach(c.email))
$$;

/* Returns which of these trainees have a coach. */
create or replace function coached_among(p_trainees text[]) returns setof text
language sql stable security definer set search_path = public, pg_temp as
$$ select email from clients c where email = any (p_trainees) and private.is_coached(c) $$;

/* Returns the team whose league a person sees: their coach's, or else their own if they work as a coach. A team without
   members is one row that only names the coach. `p_from` leaves out trainees whose coaching ended before that day. */
create or replace function team_of(p_person text, p_from date) returns table (coach text, email text, name text)
language sql stable security definer set search_path = public, pg_temp as $$
  select led.by, mate.email, mate.name
  from (select coalesce(
    (select coach_email from clients c where email = p_person and coach_email <> p_person and private.is_coached(c)),
    (select email from coaches where email = p_person and role is distinct from 'pending')) as by) led
  left join clients mate on coach_email = led.by and private.is_coached(mate)
    and (coaching_end >= p_from or not private.has_period(mate))
  where led.by is not null
  order by mate.name, mate.email
$$;
grant execute on function coached_among(text[]), team_of(text, date) to server;

/* Returns the trainees of the caller's coach, including the caller. */
create or replace function private.my_team() returns setof text
language sql stable security definer set search_path = public, pg_temp as $$
  select mate.email
  from clients me join clients mate using (coach_email)
  where me.email = caller_email() and private.is_coached(me) and private.is_coached(mate)
$$;

create or replace function private.best_among(people text[]) returns setof best_sets
language sql stable as $$
  select client_email, exercise_name, weight, reps, kilos, orm, log_date
  from (select *, row_number() over (partition by exercise_name
                                     order by orm desc, kilos desc, log_date desc, client_email) as place
        from best_sets where client_email = any (people)) ranked
  where place <= 3
$$;

/* Returns the trainees of coaches whom the platform's owner has removed. They aren't on the board `all`. */
create or replace function private.left_behind() returns setof text
language plpgsql stable as $$
begin
  return query select c.email from private.seniors s join clients c on c.coach_email = s.email
    where not private.is_coach(s.email);
end $$;

/* Returns the best three sets of all people in each exercise of the board `all`. Goes from name to name and reads only a few
   rows of each, because the table can have millions. */
drop function if exists private.best_of_all();
create or replace function private.best_of_all(p_names text[]) returns setof best_sets
language sql stable as $$
  select best.* from (
    select name from exercises
    union select name from custom_exercises
    union select unnest(p_names[:1000])
    union select name from private.logged_exercises
          where coach_email is null and private.is_filled('exercises know whose people log them')) names
  cross join lateral (
    select * from best_sets b
    where b.exercise_name = names.name and client_email not in (select private.left_behind())
    order by orm desc, kilos desc, log_date desc, client_email limit 3) best
$$;

/* Returns the best three sets under each exercise name. That is enough for every podium, whichever names mean the same
   exercise. `holder` numbers the people, so that pages can tell them apart. The boards are
     trainees  the caller's trainees, and those whom senior coaches show to the caller
     team      the caller's own team
     all       everybody whose coach wasn't removed. Only the platform's owner and people who train here can see it. `p_names`
               are other names for the libraries' exercises, which the pages know */
drop function if exists record_holders(text);
create or replace function record_holders(p_board text, p_names text[] default '{}')
returns table (exercise text, holder int, is_me boolean, name text, coach text, weight text, reps text,
               orm double precision, log_date date)
language plpgsql stable security definer
set search_path = public, pg_temp set plan_cache_mode = force_generic_plan set jit = off as $$
#variable_conflict use_column
declare
  me     constant text := private.must_be_signed_in();
  of_all constant boolean := p_board = 'all' and (is_admin() or is_trainee());
  people constant text[] := case p_board
    when 'team' then array(select private.my_team())
    when 'trainees' then array(select my_trainees() union select deputy_trainees())
    else '{}' end;
begin
  return query
    select exercise_name, dense_rank() over (order by client_email collate "C")::int, client_email = me,
           shown, shown_coach, weight, reps, orm, log_date
    from (
      select b.*, private.shown_name(c.name, c.email) as shown,
             case when of_all and private.is_coached(c) then private.shown_name(coach.name, c.coach_email) end as shown_coach
      from (select * from private.best_of_all(p_names) where of_all union all select * from private.best_among(people)) b
      join clients c on c.email = b.client_email
      left join clients coach on coach.email = c.coach_email
      offset 0 -- computes the names first, so that whole rows of people aren't sorted
    ) held
    order by exercise_name collate "C", orm desc, kilos desc, log_date desc, client_email;
end $$;

/* Returns the caller's rank in an exercise that is logged under these names. Everybody with a higher estimate comes
   first, and on the board `all` these can be a hundred thousand. Under a single name each person has one row. Under
   several names people are counted by a hash, because their addresses take five times as long to sort. */
create or replace function record_rank(p_exercises text[], p_board text) returns int
language plpgsql stable security definer set search_path = public, pg_temp as $$
declare
  me   constant text := private.must_be_signed_in();
  mine constant double precision :=
    (select max(orm) from best_sets where client_email = me and exercise_name = any (p_exercises));
  team text[];
begin
  if p_board = 'all' and cardinality(p_exercises) = 1 then
    return (select 1 + count(*) from best_sets
            where exercise_name = p_exercises[1] and orm > mine and client_email not in (select private.left_behind()));
  elsif p_board = 'all' then
    return (select 1 + count(distinct hashtextextended(client_email, 0)) from best_sets
            where exercise_name = any (p_exercises) and orm > mine and client_email not in (select private.left_behind()));
  end if;
  team := array(select private.my_team());
  return (select 1 + count(distinct client_email) from best_sets
          where client_email = any (team) and exercise_name = any (p_exercises) and orm > mine);
end $$;

/* Returns the steps that the caller's team entered for a day: the caller's own, and the best three of the others. */
create or replace function team_steps(p_day date) returns table (is_me boolean, name text, steps int)
language plpgsql stable security definer set search_path = public, pg_temp as $$
#variable_conflict use_column
declare
  me   constant text := private.must_be_signed_in();
  team constant text[] := me || array(select private.my_team());
begin
  return query
    select client_email = me, private.shown_name(c.name, c.email), s.steps
    from steps_logs s join clients c on c.email = client_email
    where client_email = any (team) and log_date = p_day and s.steps > 0
    order by client_email <> me, s.steps desc, client_email limit 4;
end $$;

grant execute on function record_holders(text, text[]), record_rank(text[], text), team_steps(date) to signed_in;
