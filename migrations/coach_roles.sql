-- Coaches' roles, which decide what a coach may do. The platform's owner assigns the roles and removes coaches.

-- Coaches for whom somebody got a reward, also those who were deleted since: one who signs up again brings no second one.
create table if not exists private.rewarded_coaches (
  coach_email    text primary key,
  referrer_email text not null
);

/* Looks up the referral code that a new coach has typed, which is another coach's. */
create or replace procedure private.find_coachs_referrer(inout new coaches)
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if new.referred_by_code <> '' then
    new.referred_by_code := private.known_code(new.referred_by_code, array(
      select referral_code from coaches where email <> new.email and referral_code <> ''));
  end if;
  new.referral_rewarded := exists (select from private.rewarded_coaches where coach_email = new.email);
end $$;

/* Lets the owner give a coach a role. A studio's owner also gets a studio, and credits up to a balance of 2,500. With a
   coach's first role, whoever referred them gets credits. `done` is false, and nothing changes, if the coach's role is
   no longer `p_shown`. */
create or replace function set_coach_role(
  p_coach text, p_role text, p_shown text,
  out done boolean, out role text,
  out credited int,                                    -- credits added for a studio's owner
  out rewarded text                                    -- the name of whoever referred the coach
)
language plpgsql security definer set search_path = public, pg_temp as $$
#variable_conflict use_column
declare
  coach   coaches;
  brought coaches;
begin
  perform private.must_be_owner('רק בעל הפלטפורמה');
  if p_role is null or p_role not in ('regular', 'senior', 'studio_owner', 'admin') then
    raise exception 'דרגה לא מוכרת';
  end if;
  select * into coach from coaches where email = p_coach for update;
  if not found then raise exception 'המאמן לא נמצא'; end if;
  done := coach.role is not distinct from p_shown;
  role := case when done then p_role else coach.role end;
  if not done then return; end if;
  update coaches set role = p_role where email = p_coach;

  if p_role = 'studio_owner' then
    insert into studios (owner_email, name) values (p_coach, coalesce(nullif(coach.name, ''), 'הסטודיו'))
    on conflict (owner_email) do update set name = excluded.name, updated_at = now();
    insert into coach_tokens (coach_email) values (p_coach) on conflict do nothing;
    select 2500 - balance into credited from coach_tokens where coach_email = p_coach and balance < 2500 for update;
    if found then perform grant_coach_tokens(p_coach, credited); end if;
  end if;

  if not coach.referral_rewarded and coach.referred_by_code <> '' then
    select * into brought from coaches where referral_code = coach.referred_by_code and email <> p_coach;
    if found then
      perform grant_coach_tokens(brought.email, (amounts() ->> 'coachReferralReward')::int, 'referral',
                                 'הפניית מאמן — ' || coalesce(nullif(coach.name, ''), p_coach));
      update coaches set referral_rewarded = true where email = p_coach;
      insert into private.rewarded_coaches values (p_coach, brought.email) on conflict do nothing;
      rewarded := private.shown_name(brought.name, brought.email);
    end if;
  end if;
end $$;

/* Cancels the upcoming classes of a coach who no longer runs a studio. Nobody would hold them, and punch cards would
   still be charged for them. */
create or replace procedure private.close_studio(old coaches)
language sql security definer set search_path = public, pg_temp as $$
  delete from studio_waitlist w using studio_slots s -- or the places would be filled again
  where s.id = w.slot_id and s.owner_email = old.email;
  update studio_bookings b set status = 'cancelled', cancelled_at = now()
  from studio_slots s
  where s.id = b.slot_id and s.owner_email = old.email and s.slot_start > now() and b.status <> 'cancelled';
  update studio_slots set status = 'cancelled' where owner_email = old.email and slot_start > now() and status = 'scheduled';
$$;

/* Cancels a removed coach's upcoming meetings, and forgets whom they asked to train. Also rejects reported payments that
   nobody could decide any more: the trainee can report them to the next coach. */
create or replace procedure private.call_off(old coaches)
language sql security definer set search_path = public, pg_temp as $$
  update coach_meetings set status = 'cancelled'
  where coach_email = old.email and status = 'scheduled' and starts_at > now();
  update client_debt_transactions set status = 'rejected' where coach_email = old.email and status = 'pending';
  delete from clients where coach_email = old.email and is_asked and agreed_at is null;
  insert into coach_activity (coach_email, event) select old.email, 'refused' where old.role = 'pending';
$$;

/* Returns whether the caller was a coach whom the platform's owner has removed or refused. Coaches who never had trainees of
   their own are known only by what they did in the panel, which is kept for a month. */
create or replace function was_coach() returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select not exists (select from coaches where email = caller_email())
    and (exists (select from private.seniors where email = caller_email())
      or exists (select from coach_activity where coach_email = caller_email()))
$$;

/* Returns the coaches who signed up with the caller's referral code. `referral_rewarded` is null if the caller gets no
   reward for a coach, because somebody else got one when that coach was here before. */
create or replace function brought_coaches() returns table (name text, is_active boolean, referral_rewarded boolean)
language sql stable security definer set search_path = public, pg_temp as $$
  select private.shown_name(c.name, c.email), coalesce(c.role not in ('', 'pending'), false),
    case when rewarded.referrer_email is null then false when rewarded.referrer_email = me.email then true end
  from coaches me
  join coaches c on c.referred_by_code = me.referral_code
  left join private.rewarded_coaches rewarded on rewarded.coach_email = c.email
  where me.email = caller_email() and me.referral_code <> ''
  order by c.created_at, c.id
$$;
grant execute on function set_coach_role(text, text, text), was_coach(), brought_coaches() to signed_in;
