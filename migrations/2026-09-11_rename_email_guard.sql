-- A trainee's address changes only here.

/* Moves a trainee, and his sign-in account, to a new address. His coach may do it, and the owner; the server has
   asked by itself. A trainee who is a coach as well, or a deputy or studio coach of somebody else, reaches other
   people's trainees: that account is not his coach's to move. */
create or replace function rename_client_email(p_old text, p_new text) returns void
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  by_server constant boolean := current_setting('role') = 'server';
  trainee clients;
begin
  if p_old is null or p_new is null or p_old = p_new then return; end if;
  if not by_server then perform private.must_be_signed_in(); end if;
  select * into trainee from clients where email = p_old for update;
  if not found then raise exception 'המתאמן לא נמצא'; end if;
  if not (by_server or is_admin() or trainee.coach_email = caller_email() and is_senior()
          and (p_old = caller_email() or not exists (
            select from coaches where email = p_old
            union all select from coach_deputies where deputy_email = p_old and senior_email <> caller_email()
            union all select from studio_coaches where coach_email = p_old and studio_owner_email <> caller_email()))) then
    raise exception 'אין הרשאה לשנות את המייל של מתאמן זה';
  end if;
  perform private.check_new_address(p_old, p_new);
  perform private.move_address(p_old, p_new);
end $$;
grant execute on function rename_client_email(text, text) to signed_in, server;
