-- The self-serve track's way in: anybody asks for it, and the platform's owner opens it.

/* What a self-serve plan loads into the trainee's wallet. No plan means three months. */
create or replace function freelancer_plan_spec(p_plan text) returns table (tokens int, label text)
language sql immutable parallel safe as $$
  select spec.tokens, spec.label
  from (values ('m1', 250, 'חודש'), ('m3', 750, 'שלושה חודשים'), ('m6', 1500, 'חצי שנה'))
    as spec (plan, tokens, label)
  where plan = coalesce(p_plan, 'm3')
$$;
grant execute on function freelancer_plan_spec(text) to signed_in;

/* A visitor asks for the track. He gets one answer whether his address is new or known, so that nobody learns
   here who is registered. */
create or replace function request_freelancer(
  p_name text, p_email text, p_phone text,
  p_enhancement text default null, p_waiver_version text default null, p_plan text default 'm3'
) returns json
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  address constant text := lower(trim(p_email));
  plan    constant text := coalesce(nullif(trim(p_plan), ''), 'm3');
begin
  if not private.is_address(address) then raise exception 'כתובת מייל לא תקינה'; end if;
  if coalesce(trim(p_name), '') = '' then raise exception 'חסר שם'; end if;
  if coalesce(trim(p_waiver_version), '') = '' then raise exception 'לא נחתם התקנון'; end if;
  if not exists (select from freelancer_plan_spec(plan)) then raise exception 'מסלול לא מוכר'; end if;

  -- The period is over before it begins: until the owner approves, every screen treats him as ended.
  insert into clients
    (email, name, phone, coach_email, coaching_start, coaching_end, freelancer_status, freelancer_plan,
     pending_since, enhancement_status, waiver_signed_at, waiver_version)
  select address, trim(p_name), nullif(trim(p_phone), ''), nullif(lower(admin_email), ''),
         current_date, current_date - 1, 'pending', plan, current_date, nullif(trim(p_enhancement), ''), now(), trim(p_waiver_version)
  from private.settings
  where lower(admin_email) <> address and address not in (select email from coaches)
  on conflict (email) do nothing;
  return json_build_object('ok', true, 'status', 'received');
end $$;
grant execute on function request_freelancer(text, text, text, text, text, text) to guest, signed_in;

/* The owner opens the track to a trainee, or renews it. What is left of credits and time is added to. */
create or replace function approve_freelancer(p_client text, p_tokens int default null) returns json
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  trainee clients;
  plan    text;
  loaded  int;
begin
  perform private.must_be_owner('רק בעל הפלטפורמה מאשר פרילנסר');
  select coalesce(freelancer_plan, 'm3') into plan from clients where email = p_client;
  if not found then raise exception 'המתאמן לא נמצא'; end if;
  loaded := coalesce(p_tokens, (select tokens from freelancer_plan_spec(plan)), 0);
  update clients
  set client_type = 'freelancer', freelancer_status = 'active',
      freelancer_since = coalesce(freelancer_since, current_date),
      tokens_balance = coalesce(tokens_balance, 0) + loaded,
      coaching_start = current_date,
      coaching_end = greatest(current_date, coaching_end)
                     + make_interval(months => case plan when 'm1' then 1 when 'm6' then 6 else 3 end)
  where email = p_client
  returning * into trainee;
  return json_build_object('email', trainee.email, 'since', trainee.freelancer_since,
                           'balance', trainee.tokens_balance, 'plan', plan, 'tokens', loaded);
end $$;
grant execute on function approve_freelancer(text, int) to signed_in;
