-- Deputies can't change plans or menus. What they save waits in pending_changes until the senior coach decides.

/* Returns whether a JSON document has a given shape. In a shape, a text names the types that a value may have, a list
   holds the shape of its members, and an object holds the shapes of its fields. Fields that it doesn't name must be
   plain values. Any field may be null. Pages can't render a plan of another shape. */
create or replace function private.has_shape(document jsonb, shape jsonb) returns boolean
language plpgsql immutable as $$
begin
  case jsonb_typeof(shape)
    when 'string' then return jsonb_typeof(document) = any (string_to_array(shape #>> '{}', ' '));
    when 'array' then
      return case when jsonb_typeof(document) = 'array' then not exists (
        select from jsonb_array_elements(document) member where not private.has_shape(member, shape -> 0)) else false end;
    else
      return case when jsonb_typeof(document) = 'object' then not exists (
        select from jsonb_each(document)
        where value <> 'null' and not private.has_shape(value, coalesce(shape -> key, '"string number boolean"')))
        else false end;
  end case;
end $$;

create or replace function private.is_training_plan(days jsonb) returns boolean
language sql immutable as $$
  select private.has_shape(days, '[{
    "day": "string", "name": "string", "muscles": ["string"], "est_min": "number",
    "exercises": [{
      "name": "string", "sets_reps": "string", "technique": "string", "description": "string", "notes": "string",
      "video_url": "string", "cues": "string", "rest_time": "number", "demo_ex_id": "number", "linked_next": "boolean",
      "sets": [{"set_type": "string"}]
    }]
  }]')
$$;

create or replace function private.is_menu(meals jsonb) returns boolean
language sql immutable as $$
  with item (shape) as (values (jsonb '{
    "food": "string", "quantity": "string", "role": "string", "alternatives": [{"name": "string", "food_id": "number"}]}'))
  select private.has_shape(meals, jsonb_build_array(jsonb_build_object(
    'meal', 'string', 'meal_type', 'string', 'day_type', 'string', 'items', jsonb_build_array(shape),
    'variants', jsonb_build_array(jsonb_build_object('label', 'string', 'items', jsonb_build_array(shape))),
    'protein_options', '["string"]'::jsonb, 'carbs_options', '["string"]'::jsonb, 'fat_options', '["string"]'::jsonb)))
  from item
$$;

/* Adds a replaced menu to the archive, which keeps the last ten. */
create or replace function private.archived(archive jsonb, block jsonb) returns jsonb
language sql immutable as $$
  select coalesce(jsonb_agg(kept order by index), '[]') from (
    select kept, index
    from jsonb_array_elements(case when jsonb_typeof(archive) = 'array' then archive else '[]' end || block)
      with ordinality as blocks (kept, index)
    order by index desc limit 10) newest
$$;

/* Adds words for what a trainee doesn't eat to those that are known. */
create or replace function private.all_avoided(known text[], also text[]) returns text[]
language sql immutable as $$
  select known || array(select word from unnest(also) word where word <> all (known))
$$;

/*
 * Decides a deputy's proposal. Approving it moves the stored plan to the archive and puts the proposed one in its place,
 * in one transaction. `p_seen` is the `updated_at` of the plan that the senior coach compared the proposal with. Returns
 *   ok
 *   decided  the proposal was already decided; its `status` says how
 *   changed  another plan was stored since `p_seen`. Not checked if `p_seen` is null
 * `p_targets` has the values of a new menu, by column of `clients`. They become the trainee's daily targets.
 * `p_keeps_avoided`: what a rejected menu says that the trainee doesn't eat is stored all the same.
 */
create or replace function decide_proposal(
  p_id bigint, p_approve boolean, p_seen timestamptz default null, p_targets jsonb default null,
  p_keeps_avoided boolean default false
) returns text
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  proposal pending_changes;
  trainee  clients;
  block    jsonb;
  stored   jsonb;
  days     jsonb;
  old      jsonb;
  saved_at timestamptz;
begin
  perform private.must_be_signed_in();
  select * into proposal from pending_changes
  where id = p_id and (senior_email = as_coach() or is_admin()) for update;
  if not found then raise exception 'אין הרשאה למתאמן הזה'; end if;
  if proposal.status <> 'pending' then return 'decided'; end if;
  if p_approve then
    perform private.must_be_coach_of(proposal.client_email);
    -- So that no first plan is stored in parallel.
    select * into trainee from clients where email = proposal.client_email for update;
    block := jsonb_build_object(
      'label', format('לפני הצעת %s · %s',
        split_part(proposal.deputy_email, '@', 1), to_char(current_date, 'FMDD.FMMM.YYYY')),
      'archived_at', to_char(now() at time zone 'UTC', 'YYYY-MM-DD"T"HH24:MI:SS.MS"Z"'));

    if proposal.kind = 'training_plan' then
      days := case jsonb_typeof(proposal.payload) when 'array' then proposal.payload else proposal.payload -> 'active' end;
      if private.is_training_plan(days) is not true then raise exception 'תוכנית לא תקינה'; end if;
      select plan, updated_at into stored, saved_at
      from training_plans where client_email = proposal.client_email for update;
      if saved_at <> p_seen then return 'changed'; end if;
      -- Older plans are a bare list of days.
      old := case jsonb_typeof(stored) when 'array' then stored else stored -> 'active' end;
      stored := case jsonb_typeof(stored -> 'archive') when 'array' then stored -> 'archive' else '[]' end;
      -- Unlike a menu's archive, this one keeps every block, because coaches also archive plans by hand.
      if jsonb_typeof(old) = 'array' and old <> '[]' then
        stored := stored || (block || jsonb_build_object('days', old));
      end if;
      insert into training_plans (client_email, plan)
      values (proposal.client_email, jsonb_build_object('active', days, 'archive', stored))
      on conflict (client_email) do update set plan = excluded.plan;
    else
      if private.is_menu(proposal.payload) is not true then raise exception 'תוכנית לא תקינה'; end if;
      select plan, updated_at into old, saved_at from nutrition_plans where client_email = proposal.client_email for update;
      if saved_at <> p_seen then return 'changed'; end if;
      insert into nutrition_plans as menu (client_email, plan, avoid)
      values (proposal.client_email, proposal.payload, coalesce(proposal.avoid, '{}'))
      on conflict (client_email) do update set plan = excluded.plan, avoid = case
        -- Another version was stored since: what is left out there may be an allergy.
        when saved_at is distinct from proposal.plan_seen then private.all_avoided(menu.avoid, proposal.avoid)
        else coalesce(proposal.avoid, menu.avoid) end, archive = case
        when jsonb_typeof(old) = 'array' and old <> '[]'
          then private.archived(menu.archive, block || jsonb_build_object(
            'plan', old, 'day_targets', menu.day_targets, 'targets', jsonb_build_object(
              'calories', trainee.target_calories, 'protein', trainee.target_protein,
              'carbs', trainee.target_carbs, 'fat', trainee.target_fat)))
        else menu.archive end, day_targets = case when not proposal.is_new then menu.day_targets end;
      if p_targets is not null then
        trainee := jsonb_populate_record(trainee, p_targets);
        update clients set target_calories = trainee.target_calories, target_protein = trainee.target_protein,
          target_carbs = trainee.target_carbs, target_fat = trainee.target_fat
        where email = trainee.email;
      end if;
    end if;
  elsif p_keeps_avoided and proposal.avoid is not null then
    perform private.must_be_coach_of(proposal.client_email);
    insert into nutrition_plans as menu (client_email, avoid) values (proposal.client_email, proposal.avoid)
    on conflict (client_email) do update set avoid = private.all_avoided(menu.avoid, proposal.avoid);
  end if;
  update pending_changes set status = case when p_approve then 'approved' else 'rejected' end, decided_at = now()
  where id = p_id;
  return 'ok';
end $$;
grant execute on function decide_proposal(bigint, boolean, timestamptz, jsonb, boolean) to signed_in;
