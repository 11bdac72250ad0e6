-- Trainees without a coach: they sign terms, ask the platform's owner for credits, and see the coaches whom he
-- recommends. Their row has the owner as its coach, so every other rule holds for them as it stands.

/* So many working days later. Friday and Saturday are none: from a Thursday, the next one is Sunday. */
create or replace function add_business_days(p_from date, p_days int) returns date
language sql immutable parallel safe as $$
  select case when coalesce(p_days, 0) <= 0 then p_from
    else p_from - weekday + (least(weekday, 4) + p_days) / 5 * 7 + (least(weekday, 4) + p_days) % 5 end
  from (select extract(dow from p_from)::int as weekday) today
$$;

/* Expires requests that the owner left unanswered for three working days. Nothing was paid for them. */
create or replace function expire_freelancer_requests() returns int
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  expired int;
begin
  perform private.must_be_owner('רק בעל הפלטפורמה');
  update clients set freelancer_status = 'expired'
  where freelancer_status = 'pending' and add_business_days(pending_since, 3) < current_date;
  get diagnostics expired = row_count;
  return expired;
end $$;

/* The trainee signs the terms as they read today. */
create or replace function sign_waiver(p_version text) returns timestamptz
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform private.must_be_signed_in();
  if coalesce(trim(p_version), '') = '' then raise exception 'חסרה גרסת נוסח'; end if;
  update clients set waiver_signed_at = now(), waiver_version = trim(p_version) where email = caller_email();
  if not found then raise exception 'לא נמצאה רשומת מתאמן'; end if;
  return now();
end $$;

/* A self-serve trainee, or who has asked to be one, asks for packs of 250 credits. The price is not his to name. */
create or replace function request_client_tokens(p_packs int default 1) returns json
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  packs constant int := coalesce(p_packs, 1);
  me    clients;
begin
  perform private.must_be_signed_in();
  if packs not between 1 and 10 then raise exception 'כמות לא תקינה'; end if;
  select * into me from clients
  where email = caller_email() and (client_type = 'freelancer' or freelancer_status is not null)
  for no key update; -- of two requests at once, the second sees the first
  if not found then raise exception 'רק מתאמן עצמאי מבקש טוקנים כאן'; end if;
  if exists (select from token_requests where coach_email = me.email and status = 'pending') then
    raise exception 'כבר יש לך בקשה שממתינה לאישור';
  end if;
  insert into token_requests (coach_email, coach_name, tokens, price, requester_kind)
  values (me.email, me.name, 250 * packs, 100 * packs, 'freelancer');
  return json_build_object('ok', true, 'tokens', 250 * packs, 'price', 100 * packs);
end $$;

/* The coaches whom the owner recommends. */
create or replace function recommended_coaches()
returns table (name text, email text, phone text, note text, rank int)
language sql stable security definer set search_path = public, pg_temp as $$
  select name, email, phone, recommended_note, recommended_rank from coaches
  where recommended_rank is not null order by recommended_rank, name
$$;
grant execute on function add_business_days(date, int), expire_freelancer_requests(), sign_waiver(text),
  request_client_tokens(int), recommended_coaches() to signed_in;
