-- Freezing a trainee pauses their coaching and moves its end by the length of the pause.

/* Freezes a trainee until a date, or ends the freeze if the date is null. The end of coaching moves by the days that the
   rest of the freeze gained or lost, so sending the same freeze twice counts once. `p_today` is the caller's local date.
   Row rules decide who may do this; others get no row back. */
create or replace function set_freeze(p_client text, p_today date, p_until date) returns setof clients
language sql set search_path = public, pg_temp as $$
  update clients set
    frozen_until = p_until,
    coaching_end = coaching_end + (coalesce(p_until, p_today) - greatest(frozen_until, p_today))
  where email = p_client returning *
$$;

grant execute on function set_freeze(text, date, date) to signed_in;
