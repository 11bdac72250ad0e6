-- Self-serve trainees, who train without a coach. They ask for a track, sign the terms, buy credits from the platform's
-- owner, save the plans that they build, and see the coaches whom the owner recommends. Their row names the owner as
-- their coach, so all other rules apply to them unchanged.

/* Adds working days to a date. Friday and Saturday don't count: the working day after a Thursday is Sunday. */
create or replace function add_business_days(p_from date, p_days int) returns date
language sql immutable parallel safe as $$
  select case when coalesce(p_days, 0) <= 0 then p_from
    else p_from - weekday + (least(weekday, 4) + p_days) / 5 * 7 + (least(weekday, 4) + p_days) % 5 end
  from (select extract(dow from p_from)::int as weekday) today
$$;

/* Returns the credits that a self-serve track adds to the trainee's wallet, and its label. No plan means three months. */
create or replace function freelancer_plan_spec(p_plan text) returns table (tokens int, label text)
language sql immutable parallel safe as $$
  select spec.tokens, spec.label
  from json_to_recordset(amounts() -> 'selfServePlans') as spec (key text, tokens int, label text)
  where key = coalesce(p_plan, 'm3')
$$;
grant execute on function freelancer_plan_spec(text) to signed_in;

/* Returns whether somebody may ask for a track: self-serve trainees, people who have asked before, those who have no coach now
   or whose coaching is over, and the owner's own trainees who had a track. `mayAskForTrack` in the trainee's app is the same. */
create or replace function private.may_ask_for_track(c clients) returns boolean
language sql stable as $$
  select coalesce(
    c.client_type = 'freelancer' or private.is_open_request(c)
    or not c.is_asked and (
      coalesce(c.coach_email, '') = '' or not private.is_coach(c.coach_email)
      or private.is_owner(c.coach_email) and c.freelancer_since is not null
      or private.has_period(c) and c.coaching_end <= (now() at time zone 'UTC')::date and not private.has_auto_renewal(c)), false)
$$;

/* Returns since when a repeated request waits: from today on if nobody answered the earlier one in time. */
create or replace function private.waits_since(c clients) returns date
language sql stable set timezone = 'Asia/Jerusalem' as $$
  select case when c.freelancer_status = 'pending' and add_business_days(c.pending_since, 3) >= current_date
    then c.pending_since else current_date end
$$;

create index if not exists idx_clients_asked on clients (pending_since) where freelancer_status = 'pending';

/* Stores a visitor's request for a track. New and known addresses get the same answer, so that nobody can find out who is
   registered. Only people who signed in with the address can correct or renew an earlier request, and are told if theirs
   wasn't stored. Those who had a track before ask as ask_for_track does. */
create or replace function request_freelancer(
  p_name text, p_email text, p_phone text,
  p_enhancement text default null, p_waiver_version text default null, p_plan text default 'm3'
) returns json
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  address constant text := private.plain_address(p_email);
  plan    constant text := coalesce(nullif(trim(p_plan), ''), 'm3');
begin
  if not private.is_address(address) then raise exception 'כתובת מייל לא תקינה'; end if;
  if coalesce(trim(p_name), '') = '' then raise exception 'חסר שם'; end if;
  if coalesce(trim(p_waiver_version), '') = '' then raise exception 'לא נחתם התקנון'; end if;
  if not exists (select from freelancer_plan_spec(plan)) then raise exception 'מסלול לא מוכר'; end if;
  -- Anybody can ask, with any address, so each day takes only as many requests as the owner can read. People who signed
  -- in can always ask for themselves.
  if caller_email() is distinct from address and 200 <= (
    select count(*) from clients where freelancer_status = 'pending' and pending_since = current_date) then
    raise exception 'היום התקבלו פניות רבות. אפשר לנסות שוב מחר, או להיכנס קודם עם קישור למייל';
  end if;

  -- The period is over before it begins: until the owner approves, every screen treats the visitor's coaching as ended.
  insert into clients
    (email, name, phone, coach_email, coaching_start, coaching_end, freelancer_status, freelancer_plan,
     pending_since, enhancement_status, waiver_signed_at, waiver_version)
  select address, trim(p_name), nullif(trim(p_phone), ''), nullif(lower(admin_email), ''),
         current_date, current_date - 1, 'pending', plan,
         current_date, nullif(trim(p_enhancement), ''), now(), trim(p_waiver_version)
  from private.settings
  where lower(admin_email) <> address and address not in (select email from coaches)
    and not private.is_folder_taken(address)
  on conflict (email) do update set
    name = excluded.name, phone = excluded.phone, coaching_start = excluded.coaching_start,
    coaching_end = excluded.coaching_end, freelancer_status = excluded.freelancer_status,
    freelancer_plan = excluded.freelancer_plan, pending_since = private.waits_since(clients),
    enhancement_status = excluded.enhancement_status, waiver_signed_at = excluded.waiver_signed_at,
    waiver_version = excluded.waiver_version
  where clients.email = caller_email() and private.is_open_request(clients);
  if not found and address = caller_email() then
    if not exists (select from clients c where email = address and private.may_ask_for_track(c)) then
      raise exception 'מסלול עצמאי מבקשים כשאין ליווי פעיל של מאמן';
    end if;
    perform ask_for_track(plan, p_waiver_version);
    update clients set name = trim(p_name), phone = coalesce(nullif(trim(p_phone), ''), phone) where email = address;
  end if;
  return json_build_object('ok', true, 'status', 'received');
end $$;
grant execute on function request_freelancer(text, text, text, text, text, text) to guest, signed_in;

/* Lets the owner open a track for a trainee, or renew it. Credits and time are added to what is left. `p_renew` says
   which of the two the owner means, and `p_plan` which plan was shown: the trainee may have asked for another since. Returns
   null and does nothing if that no longer fits the trainee's state. */
create or replace function approve_freelancer(
  p_client text, p_tokens int default null, p_renew boolean default null, p_plan text default null
) returns json
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  trainee clients;
  before  clients;
  plan    text;
  loaded  int;
begin
  perform private.must_be_owner('רק בעל הפלטפורמה מאשר פרילנסר');
  select * into trainee from clients where email = p_client for no key update;
  if not found then raise exception 'המתאמן לא נמצא'; end if;
  if not private.may_ask_for_track(trainee) and not private.is_owner(trainee.coach_email) then
    raise exception 'המתאמן בליווי של מאמן';
  end if;
  if p_renew and trainee.client_type is distinct from 'freelancer'
     or not p_renew and not private.is_open_request(trainee)
       and (trainee.client_type = 'freelancer' or coalesce(trainee.freelancer_status, '') not in ('pending', 'expired')) then
    return null;
  end if;
  plan := coalesce(trainee.freelancer_plan, 'm3');
  if p_plan <> plan then return null; end if;
  perform private.must_be_proved(p_client);
  if trainee.coach_email <> '' and not private.is_owner(trainee.coach_email) then -- they leave this coach
    before := trainee;
    trainee.coach_email := (select lower(admin_email) from private.settings);
    call private.change_coach(before, trainee);
    insert into coach_notifications (coach_email, client_email, client_name, data)
    select before.coach_email, before.email, private.shown_name(before.name, before.email), '{"kind": "left_for_track"}'
    where private.is_coach(before.coach_email);
  end if;
  loaded := coalesce(p_tokens, (select tokens from freelancer_plan_spec(plan)), 0);
  update clients
  set client_type = 'freelancer', freelancer_status = 'active', running_plan = plan,
      agreed_at = coalesce(agreed_at, private.begin_with(email, coach_email)),
      freelancer_since = coalesce(freelancer_since, current_date),
      tokens_balance = coalesce(tokens_balance, 0) + loaded,
      coach_email = coalesce(nullif(trainee.coach_email, ''), (select lower(admin_email) from private.settings)),
      plan_type = null, auto_renew = false, has_own_dates = true,
      periods = periods + 1, coaching_start = current_date,
      coached_since = case when private.is_open_request(trainee) then current_date else coached_since end,
      -- Days of a track are kept, but not those that another coach has given since.
      coaching_end = greatest(current_date, case when client_type = 'freelancer' or running_plan <> '' then coaching_end end)
                     + make_interval(months => case plan when 'm1' then 1 when 'm6' then 6 else 3 end)
  where email = p_client
  returning * into trainee;
  perform private.update_schedule(trainee);            -- months to come end with the coach
  return json_build_object(
    'email', trainee.email, 'since', trainee.freelancer_since, 'balance', trainee.tokens_balance, 'plan', plan,
    'tokens', loaded);
end $$;
grant execute on function approve_freelancer(text, int, boolean, text) to signed_in;

/* Asks for a track: for self-serve trainees who want to continue, for people whose earlier request wasn't answered in time,
   and for those whom nobody coaches now. The owner answers with approve_freelancer. A request that waits takes the new plan
   and terms. */
create or replace function ask_for_track(p_plan text, p_waiver_version text) returns clients
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  me clients;
begin
  perform private.must_be_signed_in();
  if p_plan is null or not exists (select from freelancer_plan_spec(p_plan)) then raise exception 'מסלול לא מוכר'; end if;
  if coalesce(btrim(p_waiver_version), '') = '' then raise exception 'לא נחתם התקנון'; end if;
  select * into me from clients where email = caller_email() for no key update;
  if not private.may_ask_for_track(me) then
    raise exception 'מסלול עצמאי מבקשים כשאין ליווי פעיל של מאמן';
  end if;
  update clients c set
    freelancer_status = 'pending', pending_since = private.waits_since(c), freelancer_plan = p_plan,
    running_plan = case client_type when 'freelancer' then coalesce(running_plan, freelancer_plan) else running_plan end,
    waiver_signed_at = now(), waiver_version = btrim(p_waiver_version)
  where email = me.email returning * into me;
  return me;
end $$;
grant execute on function ask_for_track(text, text) to signed_in;

/* Expires requests that the owner left unanswered for three working days. Nothing was paid for them. Trainees who asked
   for a renewal stay self-serve trainees, with the plan that runs. A row that can't be changed holds up no other: it stays
   in the owner's list. */
create or replace function expire_freelancer_requests() returns int
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  expired int := 0;
  asker   text;
begin
  perform private.must_be_owner('רק בעל הפלטפורמה');
  for asker in
    select email from clients
    where freelancer_status = 'pending' and add_business_days(pending_since, 3) < current_date order by email
  loop
    begin
      update clients set
        freelancer_status = case client_type when 'freelancer' then 'active' else 'expired' end,
        freelancer_plan = case client_type
          when 'freelancer' then coalesce(running_plan, freelancer_plan) else freelancer_plan end
      where email = asker and freelancer_status = 'pending';
      expired := expired + 1;
    exception when others then null;
    end;
  end loop;
  return expired;
end $$;

/* Returns the people whose request nobody answered in time, and its day, so that they are mailed. Leaves out those who
   were told of it, who can't ask again, for example because they renewed with their coach, and requests of more than two weeks
   ago, which are no news. Anybody can ask with a stranger's address, so people who have trained here come first. */
create or replace function lapsed_requests() returns table (email text, pending_since date)
language sql stable security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
  select email, pending_since from clients c
  where pending_since >= current_date - 14
    and (freelancer_status = 'expired' or freelancer_status = 'pending' and add_business_days(pending_since, 3) < current_date)
    and lapse_told is distinct from pending_since and private.may_ask_for_track(c)
  order by last_seen is null, pending_since, email
$$;
grant execute on function lapsed_requests() to server;

/* Records that the caller signed this version of the terms. */
create or replace function sign_waiver(p_version text) returns timestamptz
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform private.must_be_signed_in();
  if coalesce(trim(p_version), '') = '' then raise exception 'חסרה גרסת נוסח'; end if;
  update clients set waiver_signed_at = now(), waiver_version = trim(p_version) where email = caller_email();
  if not found then raise exception 'לא נמצאה רשומת מתאמן'; end if;
  return now();
end $$;

/* Asks for packs of credits, for self-serve trainees and people who have asked to become one. The price is set here,
   not by the caller. */
create or replace function request_client_tokens(p_packs int default 1) returns json
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  pack   constant json := amounts() -> 'creditPack';
  packs  constant int := coalesce(p_packs, 1);
  wanted json;
  me     clients;
begin
  perform private.must_be_signed_in();
  if packs not between 1 and (pack ->> 'most')::int then raise exception 'כמות לא תקינה'; end if;
  wanted := json_build_object(
    'ok', true, 'tokens', packs * (pack ->> 'tokens')::int, 'price', packs * (pack ->> 'price')::int);
  select * into me from clients
  where email = caller_email() and (client_type = 'freelancer' or freelancer_status is not null)
  for no key update; -- a parallel request waits here, then finds this one
  if not found then raise exception 'רק מתאמן עצמאי מבקש טוקנים כאן'; end if;
  if exists (select from token_requests where coach_email = me.email and status = 'pending') then
    raise exception 'כבר יש לך בקשה שממתינה לאישור';
  end if;
  insert into token_requests (coach_email, coach_name, tokens, price, requester_kind)
  values (me.email, me.name, (wanted ->> 'tokens')::int, (wanted ->> 'price')::int, 'freelancer');
  return wanted;
end $$;

/* Returns the coaches whom the owner recommends, while they may have trainees. */
create or replace function recommended_coaches()
returns table (name text, email text, phone text, note text, rank int)
language sql stable security definer set search_path = public, pg_temp as $$
  select name, email, phone, recommended_note, recommended_rank from coaches
  where recommended_rank is not null and role in ('senior', 'studio_owner', 'admin') order by recommended_rank, name
$$;
grant execute on function add_business_days(date, int), expire_freelancer_requests(), sign_waiver(text),
  request_client_tokens(int), recommended_coaches() to signed_in;

/* Returns whether the caller is a self-serve trainee whose track hasn't ended. The trainee's app locks the plan at the same
   moment: at 00:00 UTC of the last day. */
create or replace function private.has_track() returns boolean
language sql stable as $$
  select exists (
    select from clients c
    where email = caller_email() and private.is_freelancer()
      and (coaching_end > (now() at time zone 'UTC')::date or private.has_auto_renewal(c)))
$$;

/*
 * Saves a self-serve trainee's own plan or menu. Other trainees' plans are written by their coaches. `p_seen` is the
 * `updated_at` of the plan that the trainee started from. If another plan was stored since, that one stays and the answer
 * is false. Without `p_seen` the plan is always saved. `p_charges` are the charges for the AI work in it, which become
 * final. A menu can bring its `p_day_targets`, and what it leaves out (`avoid` in nutrition_plans).
 */
create or replace function save_own_plan(
  p_kind text, p_plan jsonb, p_seen timestamptz default null, p_charges bigint[] default null,
  p_day_targets jsonb default null, p_avoid text[] default null
) returns boolean
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  me constant text := private.must_be_signed_in();
begin
  if p_kind is null or p_kind not in ('training', 'nutrition') then raise exception 'סוג לא מוכר'; end if;
  if jsonb_typeof(p_plan) is distinct from 'array' then raise exception 'תוכנית לא תקינה'; end if;
  if not private.has_track() then raise exception 'הגישה אינה בתוקף'; end if;
  if p_kind = 'training' then
    insert into training_plans as stored (client_email, plan, charges) values (me, p_plan, p_charges)
    on conflict (client_email) do update set plan = excluded.plan, charges = excluded.charges
    where p_seen is null or stored.updated_at = p_seen;
  else
    insert into nutrition_plans as stored (client_email, plan, charges, avoid)
    values (me, p_plan, p_charges, coalesce(p_avoid, '{}'))
    on conflict (client_email) do update set plan = excluded.plan, charges = excluded.charges,
      avoid = coalesce(p_avoid, stored.avoid)
    where p_seen is null or stored.updated_at = p_seen;
    if found and p_day_targets is not null then return save_own_day_targets(p_day_targets); end if;
  end if;
  return found;
end $$;

/* Saves the caller's calorie targets for training days, for rest days, and for every day. Null or an empty
   object clears them. */
create or replace function save_own_day_targets(p_targets jsonb) returns boolean
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform private.must_be_signed_in();
  if not private.has_track() then raise exception 'הגישה אינה בתוקף'; end if;
  p_targets := nullif(nullif(p_targets, 'null'), '{}');
  if jsonb_typeof(p_targets) <> 'object' or exists (
    select from jsonb_each(case jsonb_typeof(p_targets) when 'object' then p_targets end)
    where key not in ('training', 'rest', 'target') or jsonb_typeof(value) <> 'number'
      or case jsonb_typeof(value) when 'number' then value::numeric not between 0 and 20000 end
  ) then
    raise exception 'יעדים לא תקינים';
  end if;
  update nutrition_plans set day_targets = p_targets where client_email = caller_email();
  return true;
end $$;
grant execute on function save_own_plan(text, jsonb, timestamptz, bigint[], jsonb, text[]), save_own_day_targets(jsonb)
  to signed_in;
