-- The platform pays for each request to the AI. So it answers coaches and trainees only, and nobody without end.

alter table identity.accounts add column if not exists ai_day date;
alter table identity.accounts add column if not exists ai_requests int not null default 0; -- on that day

/* Counts a request of this person's before it goes out: many at once pass no limit either. Null when it may go, else
     stranger  he is neither coach nor trainee
     ended     his coaching is over, and doesn't renew itself. The app has locked his plan and his menu, since the same midnight
     enough    no hand asks more in a day */
create or replace function count_ai_request(p_email text) returns text
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  most constant int := 300;
begin
  if not is_member(p_email) then return 'stranger'; end if;
  if exists (select from clients c
             where email = p_email and coaching_end <= (now() at time zone 'UTC')::date and not private.renews(c)
               and client_type is distinct from 'studio') -- he pays for workouts, not for a period
     and not private.is_coach(p_email) then
    return 'ended';
  end if;
  update identity.accounts
  set ai_requests = case when ai_day = current_date then ai_requests + 1 else 1 end, ai_day = current_date
  where email = p_email and (ai_day is distinct from current_date or ai_requests < most);
  return case when not found then 'enough' end;
end $$;
grant execute on function count_ai_request(text) to server;
