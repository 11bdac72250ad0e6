-- Nutrition: the food libraries, the trainees' menus, and what they ate.

-- The food library that all coaches share. Values are per 100 grams.
create table if not exists food_items (
  id       bigint generated always as identity primary key,
  name     text not null,
  category text default 'כללי',
  calories numeric,
  protein  numeric,
  carbs    numeric,
  fat      numeric
);
call private.people_write('food_items');
grant select on food_items to guest;

create policy fi_read on food_items for select to guest, signed_in using (true);

create policy fi_write on food_items for all to signed_in using ((select is_admin()));

-- A coach's own foods, per 100 grams.
create table if not exists coach_foods (
  id          bigint generated always as identity primary key,
  coach_email text not null,
  name        text not null,
  calories    numeric(8,2) not null default 0,
  protein     numeric(8,2) not null default 0,
  carbs       numeric(8,2) not null default 0,
  fat         numeric(8,2) not null default 0,
  fiber       numeric(8,2),
  unit_g      numeric(8,2),                            -- grams per unit, for foods counted in units
  note        text,
  created_at  timestamptz not null default now(),
  updated_at  timestamptz not null default now(),
  constraint idx_coach_foods unique (coach_email, name)
);
call private.people_write('coach_foods');

create or replace function fn_coach_foods_touch() returns trigger language plpgsql as
$$ begin new.updated_at := now(); return new; end $$;

create or replace trigger trg_coach_foods_touch before update on coach_foods
  for each row execute function fn_coach_foods_touch();

create policy cf_owner on coach_foods for all to signed_in using (
  coach_email = (select caller_email()) or (select is_admin()));

-- Trainees and deputies need the values of the coach's foods, because the menus contain them.
create policy cf_client_sel on coach_foods for select to signed_in using (
  coach_email = (select my_coach()) or coach_email in (select my_seniors()));

create table if not exists recipes (
  id           bigint generated always as identity primary key,
  name         text not null,
  category     text,
  type         text,                                   -- kosher kind: בשרי, חלבי, פרווה
  prep_time    int,                                    -- minutes
  calories     int,
  protein      int,
  carbs        int,
  fat          int,
  ingredients  text[],
  instructions text
);
call private.people_write('recipes');
grant select on recipes to guest;

create policy rec_read on recipes for select to guest, signed_in using (true);

create policy rec_write on recipes for all to signed_in using ((select is_admin()));

-- The national food database, per 100 grams. Its loader writes with the server key.
create table if not exists food_reference (
  id      bigint generated always as identity primary key,
  name    text not null,
  name_en text,
  kcal    int not null,
  protein numeric,
  carbs   numeric,
  fat     numeric,
  fiber   numeric,
  sodium  int
);
create index if not exists idx_food_ref_name_trgm on food_reference using gin (name gin_trgm_ops);
grant select on food_reference to guest;

create policy foodref_read on food_reference for select to guest, signed_in using (true);

-- A new edition is loaded here in batches, and replaces the old one when it is complete.
create table if not exists food_reference_next (
  load       uuid not null,                            -- one run of the loader
  name       text not null,
  name_en    text,
  kcal       int not null,
  protein    numeric,
  carbs      numeric,
  fat        numeric,
  fiber      numeric,
  sodium     int,
  created_at timestamptz not null default now()
);
create index if not exists idx_food_reference_next on food_reference_next (load);

/* Replaces the national foods with a loaded edition and returns their number. Until this ends, searches find
   the old foods. */
create or replace function swap_food_reference(p_load uuid) returns int
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  foods int;
begin
  perform pg_advisory_xact_lock(hashtextextended('national foods', 0));
  if not exists (select from food_reference_next where load = p_load) then
    raise exception 'There are no foods to load: the old ones stay';
  end if;
  delete from food_reference;
  insert into food_reference (name, name_en, kcal, protein, carbs, fat, fiber, sodium)
  select name, name_en, kcal, protein, carbs, fat, fiber, sodium from food_reference_next where load = p_load;
  get diagnostics foods = row_count;
  delete from food_reference_next where load = p_load or created_at < now() - interval '1 day';
  return foods;
end $$;
grant execute on function swap_food_reference(uuid) to server;

/* Finds national foods whose names contain words of a question. Foods with the most words come first, then those with
   whole words, then the shortest names. A Hebrew prefix letter is ignored: "בתפוח" also finds "תפוח". The separators are
   listed one by one, because a class like \W removes Hebrew letters under some locales. Each word is compared with every
   food, and guests may search too, so only the first 200 characters of the question count. */
create or replace function search_food(q text, lim int default 10)
returns table (name text, kcal int, protein numeric, carbs numeric, fat numeric, hits int)
language sql stable parallel safe set search_path = public, pg_temp as $$
  with asked as (
    select distinct word
    from string_to_table(lower(translate(left(q, 200), E',.?!;:()[]"''/\\-\n\r\t', repeat(' ', 18))), ' ') as word
    where length(word) >= 2
  ), words as materialized ( -- or each pattern would be made again for each food
    select word, said = word as is_full, regexp_replace(said, '([%_\\])', '\\\1', 'g') as said
    from asked, lateral (
      select word as said
      union all
      select substr(word, 2) where length(word) >= 4 and left(word, 1) in ('ב', 'ה', 'ו', 'כ', 'ל', 'מ', 'ש')
    ) as forms
  ), foods as materialized (
    select id, ' ' || translate(lower(food.name), E',.?!;:()[]"''/\\-', repeat(' ', 15)) || ' ' as words
    from food_reference food
  ), found as (
    select id, word, bool_or(foods.words like '% ' || said || ' %') as is_whole
    from words join foods on foods.words like '%' || said || '%' and (is_full or foods.words like '% ' || said || '%')
    group by id, word
  ), ranked as (
    select id, count(*)::int as hits, count(*) filter (where is_whole) as whole from found group by id
  )
  select food.name, food.kcal, food.protein, food.carbs, food.fat, ranked.hits
  from ranked join food_reference food using (id)
  order by ranked.hits desc, whole desc, length(food.name), id
  limit lim
$$;
grant execute on function search_food(text, int) to guest, signed_in, server;

-- One menu per trainee, stored as a whole. Parallel saves are handled as for training_plans.
create table if not exists nutrition_plans (
  client_email text primary key references clients (email) on update cascade on delete cascade,
  plan         jsonb,                                  -- the list of meals
  archive      jsonb not null default '[]',            -- replaced menus, newest last: [{label, plan, archived_at}]
  day_targets  jsonb,                                  -- {training, rest, target} in kcal; if empty, the menu's sum
  updated_at   timestamptz not null default now(),
  charges      bigint[],                               -- as in training_plans
  -- What the trainee doesn't eat, with the reason if it would harm them: "אגוזים (אלרגיה)", "קוטג'".
  avoid        text[] not null default '{}'
);
call private.people_write('nutrition_plans');

create or replace trigger trg_nutrition_plans_written before update of plan, archive, avoid on nutrition_plans
  for each row execute function private.written_now();

-- Version 1.0.0 stored no reasons, and kept all these foods out of the AI's menus. Today these leave out only what may harm the
-- trainee. Menus keep their `updated_at`: proposals and unsaved drafts compare it.
do $$ begin
  if private.first_time('avoided foods have their reasons') then
    create function pg_temp.with_reasons(avoid text[]) returns text[] language sql as $sql$
      select array_agg(entry || case when entry ~ '\((?!חוץ|מלבד|למעט|פרט)[^()]*\)$' then '' else ' (אולי אלרגיה)' end order by index)
      from unnest(avoid) with ordinality as entries (entry, index)
    $sql$;
    alter table nutrition_plans disable trigger trg_nutrition_plans_written;
    update nutrition_plans set avoid = pg_temp.with_reasons(avoid) where avoid <> '{}';
    alter table nutrition_plans enable trigger trg_nutrition_plans_written;
    update pending_changes set avoid = pg_temp.with_reasons(avoid) where status = 'pending' and avoid <> '{}';
  end if;
end $$;

create policy np_own_sel on nutrition_plans for select to signed_in using (
  client_email = (select caller_email()));

create policy np_coach on nutrition_plans for all to signed_in using (
  client_email in (select my_trainees()) or (select is_admin()));

/* Stores a new menu and the daily targets that follow from it, both or neither. `p_menu` has columns of nutrition_plans,
   `p_targets` those of clients. `p_seen` is the version that it replaces, or null if there was none. Returns the new
   version, or null if somebody else has stored another one. */
create or replace function save_menu(
  p_email text, p_menu jsonb, p_targets jsonb, p_seen timestamptz default null, p_is_own boolean default false
) returns timestamptz
language plpgsql set search_path = public, pg_temp as $$
declare
  menu  nutrition_plans := jsonb_populate_record(null::nutrition_plans, p_menu);
  saved timestamptz;
begin
  if p_is_own then -- trainees without a coach can't write their menu in any other way
    if save_own_plan('nutrition', menu.plan, coalesce(p_seen, '-infinity'), menu.charges, coalesce(menu.day_targets, '{}'),
      menu.avoid) then
      select updated_at into saved from nutrition_plans where client_email = p_email;
    end if;
  elsif p_seen is null then
    insert into nutrition_plans (client_email, plan, archive, day_targets, charges, avoid)
    values (p_email, menu.plan, coalesce(menu.archive, '[]'), menu.day_targets, menu.charges, coalesce(menu.avoid, '{}'))
    on conflict do nothing returning updated_at into saved;
  else
    update nutrition_plans
    set plan = menu.plan, archive = coalesce(menu.archive, archive), day_targets = menu.day_targets, charges = menu.charges,
      avoid = coalesce(menu.avoid, avoid)
    where client_email = p_email and updated_at = p_seen returning updated_at into saved;
  end if;
  if saved is null then return null; end if;
  update clients c set (target_calories, target_protein, target_carbs, target_fat) = (
    select target_calories, target_protein, target_carbs, target_fat
    from jsonb_populate_record(c, p_targets)) -- columns that it doesn't name keep their values
  where email = p_email;
  if not found then raise exception using errcode = '42501', message = 'אין הרשאה לשנות את היעדים'; end if;
  return saved;
end $$;
grant execute on function save_menu(text, jsonb, jsonb, timestamptz, boolean) to signed_in;

create table if not exists food_logs (
  id           bigint generated always as identity primary key,
  client_email text not null,
  log_date     date not null,                          -- the trainee's local date
  meal_type    text,                                   -- "plan__<meal>": a whole meal of the menu; "מים": water
  food_name    text,
  grams        numeric,                                -- for water: millilitres
  calories     numeric,
  protein      numeric,
  carbs        numeric,
  fat          numeric,
  created_at   timestamptz not null default now(),
  -- A key that the app makes when the button is pressed. If an answer gets lost, the app resends the log with it.
  entry        uuid
);
create unique index if not exists idx_food_logs_once on food_logs (client_email, entry);
create index if not exists idx_food_logs on food_logs (client_email, log_date);
call private.people_write('food_logs');

create policy fl_own on food_logs for all to signed_in using (
  client_email = (select caller_email()));

create policy fl_coach_sel on food_logs for select to signed_in using (
  client_email in (select my_trainees()) or (select is_admin()));

/* Returns the meals of their menu that the caller ate in the last 400 days, as one row of names a day. The logs
   themselves would be thousands of rows. */
create or replace function own_eaten_meals() returns table (log_date date, meals text[])
language sql stable set search_path = public, pg_temp as $$
  select log_date, array_agg(distinct substr(meal_type, length('plan__') + 1))
  from food_logs
  where client_email = caller_email() and starts_with(meal_type, 'plan__') and log_date >= current_date - 401
  group by log_date
$$;
grant execute on function own_eaten_meals() to signed_in;
