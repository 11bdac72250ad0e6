-- Limits requests to the AI service, because the platform pays for each: only coaches and trainees may send them, and
-- only a certain number a day.

/* Counts an AI request before it is sent, so that parallel requests can't exceed the limit. Returns null if it may be
   sent, or else the reason:
     stranger  the person is neither a coach nor a trainee
     ended     their coaching has ended and doesn't renew itself. The app locks the plan and menu at the same midnight
     enough    they reached the daily limit, which nobody reaches by hand */
create or replace function count_ai_request(p_email text) returns text
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  most constant int := 300;
begin
  if not is_member(p_email)
     -- A removed coach who is listed as their own trainee.
     or exists (select from clients where email = p_email and coach_email = p_email) and not private.is_coach(p_email) then
    return 'stranger';
  end if;
  if exists (select from clients c
             where email = p_email and coaching_end <= (now() at time zone 'UTC')::date
                and private.has_period(c) and not private.has_auto_renewal(c))
     and not private.is_coach(p_email) then
    return 'ended';
  end if;
  update identity.accounts
  set ai_requests = case when ai_day = current_date then ai_requests + 1 else 1 end, ai_day = current_date
  where email = p_email and (ai_day is distinct from current_date or ai_requests < most);
  return case when not found then 'enough' end;
end $$;
grant execute on function count_ai_request(text) to server;
