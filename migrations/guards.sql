-- Columns that people may not write, even in rows that they may change.
--
-- These steps of changes.sql run only when people themselves change the row, because the server and procedures may write
-- everything. They decide by the old row, or people could make themselves an exception in the same update.

/* Trainees can fill in their profile, but can't change money, balances, dates or their coach. */
create or replace procedure private.guard_client_self_update(old clients, new clients)
language plpgsql set search_path = public, pg_temp as $$
declare
  before   jsonb := to_jsonb(old);
  unfreeze boolean := old.frozen_until is not null and new.frozen_until is null;
  unused   int := greatest(0, old.frozen_until - (now() at time zone 'Asia/Jerusalem')::date);
  field    text;
begin
  if old.email is distinct from caller_email() or old.coach_email = as_coach() then return; end if;
  -- The coach sees this row already. The trainee's page may have been open since before the coach asked.
  if old.is_asked then raise exception 'מאמן חדש מחכה לתשובה שלך. רענן את הדף וענה לו, ואז שמור שוב'; end if;
  select key into field from jsonb_each(to_jsonb(new))
  where value is distinct from before -> key
    and key <> all (array[
      'name', 'phone', 'age', 'height', 'gender', 'current_weight', 'body_fat', 'goal', 'activity_level',
      'enhancement_status', 'target_calories', 'target_protein', 'target_carbs', 'target_fat', 'target_water',
      'injuries', 'period_active', 'period_updated_at', 'last_seen', 'updated_at'])
    and not (key = 'referral_code' and coalesce(old.referral_code, '') = '')
    -- Trainees who end their own freeze give back the days they didn't use.
    and not (unfreeze and new.coaching_end <= old.coaching_end - unused
      and key in ('frozen_until', 'freeze_blocked_until', 'coaching_end'))
  limit 1;
  perform private.refuse_field(field);
end $$;

/* Guards what not even the trainee's coach may write. Credits come from the owner, who also gives a trainee to another
   coach. Visits are the trainee's own. An address is more than this row: rename_client_email also moves everything that
   refers to it. */
create or replace procedure private.guard_client_credits(old clients, new clients)
language plpgsql set search_path = public, pg_temp as $$
begin
  perform private.refuse_field(case -- on insert every old value is null
    when new.tokens_balance is distinct from old.tokens_balance then 'tokens_balance'
    when new.freelancer_status is distinct from old.freelancer_status then 'freelancer_status'
    when new.client_type = 'freelancer' and old.client_type is distinct from 'freelancer' then 'client_type'
    when new.email <> old.email then 'email'
    -- This also holds for a coach's own row as a trainee: they could walk into another coach's team.
    when new.coach_email <> old.coach_email then 'coach_email'
    -- Somebody who has never opened the app is asked again if they become a coach.
    when new.last_seen is distinct from old.last_seen and new.email is distinct from caller_email() then 'last_seen'
  end);
end $$;

/* Only a studio's owner and its coaches can make somebody a member or change their sessions. A trainee's own coach may
   take them out of the studio. */
create or replace procedure private.guard_client_studio(old clients, new clients)
language plpgsql set search_path = public, pg_temp as $$
declare
  field text := case
    when new.studio_owner_email is distinct from old.studio_owner_email then 'studio_owner_email'
    when coalesce(new.sessions_remaining, 0) <> coalesce(old.sessions_remaining, 0) then 'sessions_remaining'
  end;
begin
  if old.studio_owner_email <> new.studio_owner_email then
    -- The trainee's card holds what they paid there.
    raise exception 'המתאמן רשום בסטודיו אחר. שמור קודם "ליווי (תקופה)", ואז בחר שוב.';
  end if;
  if new.studio_owner_email <> caller_email() and new.studio_owner_email not in (select coached_studios()) then
    perform private.refuse_field(field);
  end if;
end $$;

/* Coaches can't give themselves a role, commissions, a recommendation or paid hours. This also holds for the row with
   which they sign up, where these columns keep their defaults. */
create or replace procedure private.guard_coach_self_update(old coaches, new coaches)
language plpgsql set search_path = public, pg_temp as $$
declare
  before jsonb := case when old.email is not null then to_jsonb(old) else
    '{"role": "pending", "is_presenter": false, "presenter_first_pct": 0, "presenter_recurring_pct": 0,
      "presenter_recurring_type": "cash", "referral_rewarded": false}' end;
  field  text;
begin
  -- Anybody can sign up, and the owner's console loads these rows whole.
  if new.role = 'pending' and octet_length(to_jsonb(new)::text) > 8000 then raise exception 'הטקסט ארוך מדי'; end if;
  select key into field from jsonb_each(to_jsonb(new))
  where value is distinct from coalesce(before -> key, 'null')
    and (key in ('role', 'is_presenter', 'presenter_first_pct', 'presenter_recurring_pct',
                 'presenter_recurring_type', 'recommended_rank', 'recommended_note', 'referral_rewarded',
                 'autopilot_until', 'autopilot_plan')
      or key = 'autopilot_active' and new.autopilot_active -- switching off is free, switching on is paid for
      or key = 'referral_code' and before ->> key <> ''
      or key = 'referred_by_code' and old.email is not null) -- coaches name who referred them at sign-up
  limit 1;
  perform private.refuse_field(field);
end $$;
