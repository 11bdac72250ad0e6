-- Columns that a person may not write although the row is his to change.
--
-- These triggers run with the rights of whoever changes the row: that is how they tell a person from the
-- server and from procedures, which may write everything. They judge by the old row, or somebody would
-- make himself an exception in the same update.

/* A trainee fills in his profile. Money, balances, dates and his coach are not his to change. */
create or replace function guard_client_self_update() returns trigger
language plpgsql set search_path = public, pg_temp as $$
declare
  before   jsonb := to_jsonb(old);
  unfreeze boolean := old.frozen_until is not null and new.frozen_until is null;
  field    text;
begin
  if old.email is distinct from caller_email() or old.coach_email = as_coach() or is_admin() then
    return new;
  end if;
  select key into field from jsonb_each(to_jsonb(new))
  where value is distinct from before -> key
    and key <> all (array[
      'name', 'phone', 'age', 'height', 'gender', 'current_weight', 'body_fat', 'goal', 'activity_level',
      'enhancement_status', 'target_calories', 'target_protein', 'target_carbs', 'target_fat', 'target_water',
      'injuries', 'period_active', 'period_updated_at', 'last_seen'])
    and not (key = 'referral_code' and coalesce(old.referral_code, '') = '')
    -- Who ends his own freeze gives back the days he did not use: his period may shrink, never grow.
    and not (unfreeze and key in ('frozen_until', 'freeze_blocked_until'))
    and not (unfreeze and key = 'coaching_end' and new.coaching_end <= old.coaching_end)
  limit 1;
  if found then
    raise exception using errcode = '42501', message = 'אין הרשאה לשנות את השדה ' || field;
  end if;
  return new;
end $$;

drop trigger if exists trg_guard_client_self_update on clients;
create trigger trg_guard_client_self_update before update on clients
  for each row when (current_user = 'signed_in') execute function guard_client_self_update();

/* What not even the trainee's coach may write: credits come from the owner, who also gives a trainee to another coach;
   visits are the trainee's own; and an address is more than this row: rename_client_email moves everything that hangs
   on it. */
create or replace function guard_client_credits() returns trigger
language plpgsql set search_path = public, pg_temp as $$
declare
  field text := case -- on insert every old value is null
    when new.tokens_balance is distinct from old.tokens_balance then 'tokens_balance'
    when new.freelancer_status is distinct from old.freelancer_status then 'freelancer_status'
    when new.client_type = 'freelancer' and old.client_type is distinct from 'freelancer' then 'client_type'
    when new.email <> old.email then 'email'
    -- Of his own row, too: he would walk into another coach's team.
    when new.coach_email <> old.coach_email then 'coach_email'
    -- His first visit is his consent to whoever wrote his row.
    when new.last_seen is distinct from old.last_seen and new.email is distinct from caller_email() then 'last_seen'
  end;
begin
  if field is not null and current_user = 'signed_in' and not is_admin() then
    raise exception using errcode = '42501', message = 'אין הרשאה לשנות את השדה ' || field;
  end if;
  return new;
end $$;

/* Places in a studio are given by its owner and by the coaches who work there. A trainee's own coach may take him out
   of it. */
create or replace function guard_client_studio() returns trigger
language plpgsql set search_path = public, pg_temp as $$
declare
  field text := case
    when new.studio_owner_email is distinct from old.studio_owner_email then 'studio_owner_email'
    when coalesce(new.sessions_remaining, 0) <> coalesce(old.sessions_remaining, 0) then 'sessions_remaining'
  end;
begin
  if old.studio_owner_email <> new.studio_owner_email and not is_admin() then
    raise exception 'המתאמן רשום בסטודיו אחר'; -- his card holds what he paid there
  end if;
  if field is not null and new.studio_owner_email <> caller_email() and not is_admin()
     and new.studio_owner_email not in (select coached_studios()) then
    raise exception using errcode = '42501', message = 'אין הרשאה לשנות את השדה ' || field;
  end if;
  return new;
end $$;

drop trigger if exists trg_guard_client_studio on clients;
create trigger trg_guard_client_studio before insert or update on clients
  -- Asked here and not in the function: the server may not even call what a person is judged by.
  for each row when (current_user = 'signed_in') execute function guard_client_studio();

drop trigger if exists trg_guard_client_credits on clients;
create trigger trg_guard_client_credits before insert or update on clients
  for each row execute function guard_client_credits();

/* A coach does not give himself a role, commissions, a recommendation or paid time. That holds for the row
   with which he signs up as well: there these columns keep their defaults. */
create or replace function guard_coach_self_update() returns trigger
language plpgsql set search_path = public, pg_temp as $$
declare
  before jsonb := case tg_op when 'UPDATE' then to_jsonb(old) else
    '{"role": "pending", "is_presenter": false, "presenter_first_pct": 0, "presenter_recurring_pct": 0,
      "presenter_recurring_type": "cash", "referral_rewarded": false}' end;
  field  text;
begin
  if current_user <> 'signed_in' or is_admin() then
    return new;
  end if;
  select key into field from jsonb_each(to_jsonb(new))
  where value is distinct from coalesce(before -> key, 'null')
    and (key in ('role', 'is_presenter', 'presenter_first_pct', 'presenter_recurring_pct',
                 'presenter_recurring_type', 'recommended_rank', 'recommended_note', 'referral_rewarded',
                 'autopilot_until', 'autopilot_plan')
      or key = 'autopilot_active' and new.autopilot_active -- off is free, on is bought
      or key = 'referral_code' and before ->> key <> ''
      or key = 'referred_by_code' and tg_op = 'UPDATE') -- who brought him is told at sign-up
  limit 1;
  if found then
    raise exception using errcode = '42501', message = 'אין הרשאה לשנות את השדה ' || field;
  end if;
  return new;
end $$;

drop trigger if exists trg_guard_coach_self_update on coaches;
create trigger trg_guard_coach_self_update before insert or update on coaches
  for each row execute function guard_coach_self_update();
