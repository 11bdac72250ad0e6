-- A deputy's way into the coach panel: he needs a coach row, which no senior may write.

create or replace function activate_deputy_coach(p_email text) returns text
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if caller_email() is null then
    return 'forbidden';
  end if;
  p_email := lower(trim(p_email));
  if coalesce(p_email, '') = '' then
    return 'bad-input';
  end if;
  if not is_admin() and not (is_senior() and exists (
    select from coach_deputies where senior_email = caller_email() and deputy_email = p_email)) then
    return 'forbidden';
  end if;
  -- A deputy may be a senior himself: his row stays as it is.
  insert into coaches (email, name, role) values (p_email, split_part(p_email, '@', 1), 'regular')
  on conflict (email) do nothing;
  return case when found then 'created' else 'exists' end;
end $$;
grant execute on function activate_deputy_coach(text) to signed_in;

-- Deputies who were listed before this procedure existed.
insert into coaches (email, name, role)
select distinct deputy_email, split_part(deputy_email, '@', 1), 'regular' from coach_deputies
where deputy_email not in (select email from coaches);
