-- Deletes a trainee's account with everything stored about them, also what they wrote to their team.

/* Deletes a trainee's rows in all tables, their files and their sign-in account. Returns how many rows there were in each
   table. All in one transaction: a trainee who could still sign in, but has no rows, couldn't delete the rest. The server
   calls this after it has checked who may do it, and deletes the files from its disk within the hour. `p_by`: who deletes.
   If it isn't the trainee's coach, the coach is told, with what was open. The notification only has the trainee's name. */
create or replace function delete_client_data(p_email text, p_by text default null) returns jsonb
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  place   record;
  deleted bigint;
  counts  jsonb := '{}';
  nobody  constant text := 'deleted-' || left(gen_random_uuid()::text, 8);
  told    coach_notifications;
begin
  if coalesce(trim(p_email), '') = '' then raise exception 'p_email is required'; end if;
  perform private.wait_for_other_moves();
  if private.has_left(p_email) and not exists (select from identity.accounts where email = p_email) then
    -- or it would count as deleted
    raise exception 'הכתובת של החשבון הזה השתנתה בינתיים, ולכן הוא לא נמחק. רענן את הדף ונסה שוב';
  end if;
  delete from storage.files
  where bucket = 'body-photos' and split_part(path, '/', 1) = p_email or bucket = 'client-files' and owner_email = p_email;
  -- The other trainee of an open referral still gets a reward, so the referral stays, but without this person's name.
  update referrals set
    referrer_email = case referrer_email when p_email then 'חשבון שנמחק' else referrer_email end,
    referee_email = private.moved(referee_email, p_email, nobody),
    referee_name = case referee_email when p_email then 'חשבון שנמחק' else referee_name end
  where p_email in (referrer_email, referee_email) and status = 'pending'
    and exists (select from clients where email in (referrer_email, referee_email) and email <> p_email);
  select c.coach_email, '', private.shown_name(c.name, c.email), jsonb_build_object(
      'kind', 'account_deleted', 'by', case p_by when p_email then 'trainee' else 'owner' end,
      'open', coalesce(greatest(balance, 0) + open_months, 0))
  into told.coach_email, told.client_email, told.client_name, told.data
  from clients c left join private.accounts(array[p_email]) a on a.coach_email = c.coach_email
  where c.email = p_email and private.trains(c) and private.is_coach(c.coach_email) and c.coach_email is distinct from p_by
    and c.coach_email <> p_email;
  for place in
    select attrelid::regclass as name, string_agg(format('%I = $1', attname), ' or ') as names_person
    from pg_attribute join pg_class on pg_class.oid = attrelid and relkind = 'r'
    where relnamespace = 'public'::regnamespace and not attisdropped
      and (attname in ('client_email', 'user_email') or (relname, attname) in (
        ('intake_forms', 'email'), ('referrals', 'referrer_email'), ('referrals', 'referee_email'),
        ('token_requests', 'coach_email'), ('group_messages', 'sender_email'), ('feed_posts', 'author_email')))
    group by attrelid
    order by attrelid <> 'studio_waitlist'::regclass -- first, or it would give the trainee their places back
  loop
    execute format('delete from %s where %s', place.name, place.names_person) using p_email;
    get diagnostics deleted = row_count;
    if deleted > 0 then counts := counts || jsonb_build_object(place.name::text, deleted); end if;
  end loop;
  -- A sponsor's commission depends on the payments that came in from the trainee, so these stay, but without the name.
  update presenter_referrals set referred_name = 'חשבון שנמחק', referred_email = nobody where referred_email = p_email;
  update presenter_payments set referred_email = nobody where referred_email = p_email;
  delete from clients where email = p_email;
  get diagnostics deleted = row_count;
  delete from private.former_coaches where client_email = p_email; -- no data is left to come back to
  delete from private.charges where payer_email = p_email;
  delete from private.rows_added where email = p_email;
  delete from private.presses where caller_email = p_email or strpos(answer::text, to_json(p_email)::text) > 0;
  delete from identity.accounts where email = p_email;
  if told.coach_email is not null then
    insert into coach_notifications (coach_email, client_email, client_name, data)
    values (told.coach_email, told.client_email, told.client_name, told.data);
  end if;
  return counts || jsonb_build_object('clients', deleted);
end $$;
grant execute on function delete_client_data(text, text) to server;

do $$
begin
  if private.first_time('deleted people leave no address in the bell') then
    update coach_notifications set client_email = '' where data ->> 'kind' = 'account_deleted';
  end if;
end $$;
