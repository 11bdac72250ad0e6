-- What happens when the row of a trainee, a coach or a booking changes, in this order.
--
-- Each table has one function for before the change and one for after it. They run with the rights of whoever changes the
-- row: that is how they tell people from the server and from procedures. A step is a procedure in `private`, with `security
-- definer` if it needs more rights. It changes the row if its parameter is `inout new`.

-- The other procedures there are for migrations. They have the rights of their caller, so people can do nothing with them.
grant execute on all procedures in schema private to signed_in, server;

create or replace function private.before_client() returns trigger
language plpgsql set search_path = public, pg_temp as $$
declare
  by_person constant boolean := current_user = 'signed_in';
begin
  if tg_op = 'INSERT' and by_person then
    -- The row rule refuses this. The steps below would tell who is registered.
    if not is_admin() and (new.coach_email = caller_email() and is_senior()) is not true then return new; end if;
  end if;
  -- First, because the other steps compare addresses.
  if tg_op = 'INSERT' or new.email <> old.email then call private.clean_address(new.email); end if;

  -- Refuse what this person may not write.
  if by_person and is_admin() then
    call private.check_receiving_coach(old, new);
  elsif by_person then
    call private.guard_client_credits(old, new);
    if tg_op = 'UPDATE' then call private.guard_client_self_update(old, new); end if;
    call private.guard_client_studio(old, new);
  end if;

  if tg_op = 'INSERT' then
    -- They become a trainee at once. But if the address has a past here, such as another coach, they are only asked.
    call private.receive_trainee(new);
    if by_person and new.referred_by_code <> '' then call private.find_referrer(new); end if;
    new.coached_since := coalesce(new.coached_since, new.coaching_start);
  else
    -- Not when a coach's address changes: then a procedure updates the row.
    if by_person and new.coach_email is distinct from old.coach_email then call private.change_coach(old, new); end if;
    if old.agreed_at is null and new.agreed_at is not null then call private.take_address(new.email); end if; -- they agreed
    -- Nobody counts as silent before their freeze was ended early.
    if old.frozen_until is not null and new.frozen_until is null then new.unfrozen_at := now(); end if;
  end if;

  -- Somebody who only holds a punch card has no plan. It would come back with their next period, and ask for months without
  -- coaching.
  if new.client_type = 'studio' then
    new.plan_type := null;
    new.auto_renew := false;
  end if;
  if tg_op = 'INSERT' or (old.coaching_start, old.coaching_end, old.periods, old.plan_type, old.client_type)
    is distinct from (new.coaching_start, new.coaching_end, new.periods, new.plan_type, new.client_type) then
    call private.count_period(old, new);
  end if;

  -- A save sends the time of the state that it started from, so that a delayed save can't replace a newer one. A visit
  -- doesn't count, because it changes nothing that people edit.
  if new.last_seen is not distinct from old.last_seen then new.updated_at := now(); end if;
  return new;
end $$;

create or replace function private.after_client() returns trigger
language plpgsql set search_path = public, pg_temp as $$
declare
  by_person constant boolean := current_user = 'signed_in';
begin
  if tg_op = 'INSERT' then
    call private.find_best_sets(new);                  -- in the workouts from before, which people keep
    call private.follow_plan(old, new);                -- sets up the payment schedule, or waits until they agree
    if new.referred_by_code <> '' then call private.keep_referral(new); end if; -- the coach can reward who brought them

  elsif tg_op = 'UPDATE' then
    if (old.coaching_end, old.client_type) is distinct from (new.coaching_end, new.client_type) then
      call private.follow_period(new);
    end if;
    -- Not when the coach's address changes: the months get the new one too.
    if (by_person or old.coach_email is not distinct from new.coach_email)
      and ((old.client_type, old.is_asked, old.plan_type, old.coaching_start, old.coaching_end, old.periods,
            old.subscription_price) is distinct from
          (new.client_type, new.is_asked, new.plan_type, new.coaching_start, new.coaching_end, new.periods,
            new.subscription_price)
        or old.coach_email is distinct from new.coach_email) then
      call private.follow_plan(old, new);
    end if;
    -- When a studio's address changes, nobody leaves.
    if by_person and old.studio_owner_email is distinct from new.studio_owner_email
      and old.studio_owner_email is not null then
      call private.leave_studio(old);
    end if;
    if (old.peak_week_start, old.stage_date) is distinct from (new.peak_week_start, new.stage_date) then
      call private.move_peak_week(new);
    end if;

  else
    call private.cancel_meetings_ahead(old);
    call private.forget_months(old);
    if old.studio_owner_email is not null then call private.leave_studio(old); end if;
    call private.remember_coach(old);
  end if;
  return null;
end $$;

create or replace trigger trg_before before insert or update on clients
  for each row execute function private.before_client();
create or replace trigger trg_after after insert or update or delete on clients
  for each row execute function private.after_client();

create or replace function private.before_coach() returns trigger
language plpgsql set search_path = public, pg_temp as $$
begin
  if tg_op = 'INSERT' or new.email <> old.email then call private.clean_address(new.email); end if;
  if tg_op = 'INSERT' and current_user = 'signed_in' and not is_admin() and new.email <> caller_email() then
    return new; -- as above
  end if;
  if tg_op = 'INSERT' then call private.take_address(new.email); end if;
  if current_user = 'signed_in' and not is_admin() then call private.guard_coach_self_update(old, new); end if;
  if tg_op = 'INSERT' and current_user = 'signed_in' then call private.find_coachs_referrer(new); end if;
  if current_setting('role') = 'signed_in' and is_admin() -- also in a procedure
    and (tg_op = 'INSERT' or (new.role, new.is_presenter) is distinct from (old.role, old.is_presenter)) then
    call private.check_promoted_coach(old, new);
  end if;
  new.updated_at := now();
  return new;
end $$;

create or replace function private.after_coach() returns trigger
language plpgsql set search_path = public, pg_temp as $$
begin
  if tg_op = 'DELETE' then
    call private.call_off(old);
    call private.close_studio(old);
    call private.end_deputies(old);
    return null;
  end if;

  if tg_op = 'INSERT' and current_setting('role') = 'signed_in' then call private.ask_new_coach(new); end if;
  if old.role = 'studio_owner' and new.role is distinct from old.role then call private.close_studio(old); end if;
  if tg_op = 'UPDATE' and new.plan_prices <> old.plan_prices then
    call private.follow_prices(new);
  end if;
  if new.role is distinct from old.role and new.role in ('senior', 'studio_owner', 'admin') then
    call private.remember_senior(new);
  end if;
  if old.autopilot_active and new.autopilot_active is not true then call private.skip_waiting_replies(new); end if;
  return null;
end $$;

create or replace trigger trg_before before insert or update on coaches
  for each row execute function private.before_coach();
create or replace trigger trg_after after insert or update or delete on coaches
  for each row execute function private.after_coach();

create or replace function private.before_booking() returns trigger
language plpgsql set search_path = public, pg_temp as $$
begin
  if current_user = 'signed_in' and tg_op = 'INSERT' then
    call private.fn_studio_book(new);
  elsif current_user = 'signed_in' and not is_admin() then
    call private.guard_studio_booking(old, new);
  end if;
  return new;
end $$;

create or replace function private.after_booking() returns trigger
language plpgsql set search_path = public, pg_temp as $$
begin
  if tg_op <> 'DELETE' and new.attended is distinct from old.attended then call private.fn_no_show_count(new); end if;
  if new.status is distinct from old.status then       -- also a new or deleted booking
    if tg_op <> 'INSERT' then call private.fn_studio_promote_waitlist(old.slot_id); end if;
    call private.fn_studio_recount(coalesce(new.slot_id, old.slot_id));
  end if;
  if tg_op = 'UPDATE' and current_user = 'signed_in' and new.attended is false and old.attended is distinct from false then
    call private.fn_tell_absent(new);
  end if;
  return null;
end $$;

create or replace trigger trg_before before insert or update on studio_bookings
  for each row execute function private.before_booking();
create or replace trigger trg_after after insert or update or delete on studio_bookings
  for each row execute function private.after_booking();
