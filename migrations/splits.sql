-- How a senior coach and a deputy share a trainee's payments. The percentage here applies until it changes. Each receipt
-- keeps the one with which it was issued, so past shares never change. The views add up what each owes the other, the
-- same for both.

create table if not exists coaching_splits (
  id           bigint generated always as identity primary key,
  client_email text not null,
  senior_email text not null,
  deputy_email text not null,
  deputy_pct   numeric(5,2) not null default 0 check (deputy_pct between 0 and 100),
  collector    text not null default 'senior'          -- who collects the trainee's money
               check (collector in ('senior', 'deputy')),
  active       boolean not null default true,
  created_at   timestamptz not null default now(),
  updated_at   timestamptz not null default now(),
  -- When the deputy agreed to this share. It counts only for a deputy who collects: they owe the senior the rest of each
  -- payment, and a senior must not be able to write such a debt alone.
  agreed_at    timestamptz default now(),
  -- While this share waits for the deputy to agree, the earlier one counts: the deputy goes on collecting.
  earlier_pct       numeric(5,2),
  earlier_collector text,
  unique (client_email, deputy_email)
);
create index if not exists idx_splits_senior on coaching_splits (senior_email, active);
create index if not exists idx_splits_deputy on coaching_splits (deputy_email, active);
call private.people_write('coaching_splits', but => 'earlier_pct, earlier_collector');
create or replace trigger trg_written_state before update on coaching_splits
  for each row execute function private.written_now();

create or replace trigger trg_drop_former_seniors_row before insert on coaching_splits
  for each row execute function private.drop_former_seniors_row();

/* Asks the deputy again after every change of the share, however small: 30% and 0.01% leave very different debts. Until the
   deputy agrees, what counted before goes on, unless the share was switched off since. */
create or replace function private.ask_about_share() returns trigger
language plpgsql as $$
begin
  new.agreed_at := null;
  if not (new.active and old.active and new.collector = 'deputy')
    or (new.client_email, new.senior_email, new.deputy_email) <> (old.client_email, old.senior_email, old.deputy_email) then
    new.earlier_pct := null;
    new.earlier_collector := null;
  elsif old.collector = 'senior' or old.agreed_at is not null then
    new.earlier_pct := old.deputy_pct;
    new.earlier_collector := old.collector;
  end if;
  return new;
end $$;

create or replace trigger trg_ask_about_share before insert on coaching_splits
  for each row when (current_user = 'signed_in') execute function private.ask_about_share();
create or replace trigger trg_ask_about_changed_share before update on coaching_splits
  for each row when (current_user = 'signed_in'
    and (new.client_email, new.senior_email, new.deputy_email, new.deputy_pct, new.collector, new.active)
      is distinct from (old.client_email, old.senior_email, old.deputy_email, old.deputy_pct, old.collector, old.active))
  execute function private.ask_about_share();

-- Senior coaches can give a share only to deputies whom they appointed. If they have removed the deputy since, the share
-- continues until it is switched off.
create policy splits_sel on coaching_splits for select to signed_in using (
  senior_email = (select caller_email()) or deputy_email = (select caller_email()) or (select is_admin()));

create policy spl_senior_del on coaching_splits for delete to signed_in using (
  senior_email = (select caller_email()) or (select is_admin()));

create policy spl_senior_ins on coaching_splits for insert to signed_in with check (
  senior_email = (select caller_email()) and client_email in (select my_trainees())
  and deputy_email in (select deputy_email from coach_deputies where senior_email = (select caller_email()))
  or (select is_admin()));

create policy spl_senior_upd on coaching_splits for update to signed_in
  using (senior_email = (select caller_email()) or (select is_admin()))
  with check (
    senior_email = (select caller_email()) and client_email in (select my_trainees())
    and (not active
      or deputy_email in (select deputy_email from coach_deputies where senior_email = (select caller_email())))
    or (select is_admin()));

/* Returns the split that the next receipt carries: the oldest active one, with the share that counts now. A deputy earns
   nothing before agreeing to be one, and owes nothing of a payment without a share in it, or before agreeing to collect. */
create or replace function private.split_on_receipts(p_client text, p_senior text) returns setof coaching_splits
language sql stable set search_path = public, pg_temp as $$
  select counts.*
  from coaching_splits s
  cross join lateral jsonb_populate_record(s, case when collector = 'deputy' and agreed_at is null
    then jsonb_build_object('deputy_pct', earlier_pct, 'collector', earlier_collector) else '{}' end) counts
  where s.client_email = p_client and s.senior_email = p_senior and s.active and counts.deputy_pct > 0 and not exists (
    select from coach_deputies asked
    where (asked.senior_email, asked.deputy_email) = (s.senior_email, s.deputy_email) and agreed_at is null)
  order by s.id limit 1
$$;

/*
 * Records that the caller, a deputy, agrees to collect a trainee's payments and to owe the senior coach the rest.
 * `p_pct` is the share on the deputy's screen. Returns
 *   agreed
 *   changed   the senior has changed the share since, and nothing was agreed
 *   unproved  the senior may know the deputy's password: the deputy has to sign in by a mailed link first
 */
create or replace function agree_to_collect(p_split bigint, p_pct numeric) returns text
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  me constant text := private.must_be_signed_in();
begin
  if not identity.has_own_key() then return 'unproved'; end if;
  update coaching_splits set agreed_at = now()
  where id = p_split and deputy_email = me and deputy_pct = p_pct and collector = 'deputy' and active;
  return case when found then 'agreed' else 'changed' end;
end $$;
grant execute on function agree_to_collect(bigint, numeric) to signed_in;

/* Shows a trainee to a deputy, or stops showing them and ends the deputy's share. If the trainee is shown again, a new
   share must be agreed. Returns who sees the trainee now. The platform's owner may do this for any coach. */
create or replace function show_to_deputy(p_client text, p_deputy text, p_shown boolean) returns setof client_deputies
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  senior text;
begin
  perform private.must_be_coach_of(p_client);
  select coach_email into senior from clients where email = p_client for no key update; -- parallel changes wait here
  if p_shown then
    if not exists (select from coach_deputies where senior_email = senior and deputy_email = p_deputy) then
      raise exception 'הסגן אינו ברשימת הסגנים';
    end if;
    insert into client_deputies (client_email, deputy_email, senior_email) values (p_client, p_deputy, senior)
    on conflict (client_email, deputy_email) do nothing;
  else
    delete from client_deputies where (client_email, deputy_email, senior_email) = (p_client, p_deputy, senior);
    update coaching_splits set active = false, deputy_pct = 0
    where (client_email, deputy_email, senior_email) = (p_client, p_deputy, senior);
  end if;
  return query select * from client_deputies where (client_email, senior_email) = (p_client, senior) order by id;
end $$;

/* Shows a trainee to this deputy and to no other, or to nobody. */
create or replace function set_treating_deputy(p_client text, p_deputy text default null) returns setof client_deputies
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform private.must_be_coach_of(p_client);
  perform from clients where email = p_client for no key update;
  perform show_to_deputy(p_client, deputy_email, false)
  from (select deputy_email from client_deputies where client_email = p_client
        union select deputy_email from coaching_splits where client_email = p_client and active) others
  where deputy_email is distinct from p_deputy;
  if p_deputy is not null then perform show_to_deputy(p_client, p_deputy, true); end if;
  return query
    select d.* from client_deputies d join clients c on c.email = d.client_email and c.coach_email = d.senior_email
    where d.client_email = p_client;
end $$;
grant execute on function show_to_deputy(text, text, boolean), set_treating_deputy(text, text) to signed_in;

/* Removes a deputy of the caller. Their shares in payments to come end, unless the caller keeps them. Returns false if there
   was no such deputy. */
create or replace function remove_deputy(p_deputy text, p_keep_shares boolean default false) returns boolean
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  me   constant text := private.must_be_signed_in();
  kept constant coaching_splits[] := array(
    select s from coaching_splits s
    where (senior_email, deputy_email) = (me, p_deputy) and active and p_keep_shares for update);
begin
  delete from coach_deputies where (senior_email, deputy_email) = (me, p_deputy) and as_coach() = me;
  if not found then return false; end if;
  update coaching_splits s set active = true, deputy_pct = share.deputy_pct from unnest(kept) share where s.id = share.id;
  return true;
end $$;
grant execute on function remove_deputy(text, boolean) to signed_in;

-- Money that the two have paid each other. Only the senior coach records it, with settle_with_deputy.
create table if not exists split_settlements (
  id           bigint generated always as identity primary key,
  senior_email text not null,
  deputy_email text not null,
  amount       numeric(10,2) not null check (amount > 0 and amount < 'NaN'),
  direction    text not null check (direction in ('to_deputy', 'to_senior')),
  settled_at   date not null default (now() at time zone 'Asia/Jerusalem')::date,
  note         text,
  created_by   text,
  created_at   timestamptz not null default now(),
  -- When the deputy confirmed a payment from the senior coach. Until then it settles what the senior owes, but doesn't
  -- make the deputy owe anything.
  agreed_at    timestamptz default now()
);
create index if not exists idx_settlements_pair on split_settlements (senior_email, deputy_email);
create index if not exists idx_settlements_deputy on split_settlements (deputy_email);

create policy settlements_sel on split_settlements for select to signed_in using (
  senior_email = (select caller_email()) or deputy_email = (select caller_email()) or (select is_admin()));

create or replace function private.keep_share() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  insert into private.deleted_receipts
  select old.id, old.coach_email, old.split_deputy_email, old.amount, old.split_pct,
         case when old.cancelled_at is null then old.split_collector else 'cancelled' end,
         substring(old.receipt_number from '\d+$')::bigint;
  return old;
end $$;

create or replace trigger trg_keep_share before delete on receipts for each row execute function private.keep_share();

-- Deputies may not read receipts. This view shows them a few columns of those in which they have a share. It runs with
-- its owner's rights, so it checks who is reading.
create or replace view v_split_ledger with (security_barrier) as
select id as receipt_id, receipt_number, client_email, client_name, coach_email as senior_email,
       split_deputy_email as deputy_email, amount, split_pct as pct, split_collector as collector, receipt_date,
       cancelled_at is not null as cancelled, round(amount * coalesce(split_pct, 0) / 100, 2) as deputy_share
from receipts
where split_deputy_email is not null
  and (coach_email = (select caller_email()) or split_deputy_email = (select caller_email()) or (select is_admin()));
revoke insert, update, delete on v_split_ledger from signed_in, server; -- these would reach the receipts

-- `net` above 0: the senior coach owes the deputy. Below 0: the deputy owes the senior coach. Payments that the deputy
-- hasn't confirmed can't push it below 0, not even when a receipt is cancelled after them. `unconfirmed_debt` is what the
-- deputy will owe once they confirm.
create or replace view v_split_balance with (security_barrier) as
select senior_email, deputy_email, gross, receipts_count, cancelled_count,
       owed_to_deputy, owed_to_senior, paid_to_deputy, paid_to_senior,
       balance + unconfirmed_debt as net, unconfirmed_debt
from (
  select senior_email, deputy_email,
         coalesce(sum(amount) filter (where state in ('senior', 'deputy')), 0) as gross,
         count(*) filter (where state in ('senior', 'deputy')) as receipts_count,
         count(*) filter (where state = 'cancelled') as cancelled_count,
         coalesce(sum(share) filter (where state = 'senior'), 0) as owed_to_deputy,
         coalesce(sum(amount - share) filter (where state = 'deputy'), 0) as owed_to_senior,
         coalesce(sum(amount) filter (where state = 'to_deputy'), 0) as paid_to_deputy,
         coalesce(sum(amount) filter (where state = 'to_senior'), 0) as paid_to_senior,
         coalesce(sum(amount) filter (where state = 'to_deputy' and agreed_at is null), 0) as unconfirmed
  from (
    select coach_email as senior_email, split_deputy_email as deputy_email, amount, split_pct as pct,
           case when cancelled_at is null then split_collector else 'cancelled' end as state, null::timestamptz as agreed_at
    from receipts
    union all
    select senior_email, deputy_email, amount, pct, state, null from private.deleted_receipts
    union all
    select senior_email, deputy_email, amount, null, direction, agreed_at from split_settlements
  ) movement
  cross join lateral (select round(amount * coalesce(pct, 0) / 100, 2) as share) own
  where deputy_email is not null
    and (senior_email = (select caller_email()) or deputy_email = (select caller_email()) or (select is_admin()))
  group by senior_email, deputy_email
) pair
cross join lateral (select owed_to_deputy - paid_to_deputy - owed_to_senior + paid_to_senior as balance) summed
cross join lateral (select greatest(least(unconfirmed, -balance), 0) as unconfirmed_debt) waiting;

/* Records a payment between the caller, a senior coach, and a deputy: the whole balance or a part of it. Its direction
   follows from who owes whom. `p_shown` is the balance (`net`) that the senior coach was shown. */
create or replace function settle_with_deputy(p_deputy text, p_shown numeric, p_part numeric default null) returns void
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  me     constant text := private.must_be_signed_in();
  open   numeric;
  passed numeric;
begin
  perform pg_advisory_xact_lock(hashtextextended(concat_ws(' ', 'settlement', me, p_deputy), 0));
  select net into open from v_split_balance where (senior_email, deputy_email) = (as_coach(), p_deputy);
  perform private.must_be_shown(nullif(open, 0), coalesce(p_shown, 0));
  passed := round(coalesce(p_part, abs(open)), 2);
  if not (passed > 0 and passed < 'NaN') then raise exception 'סכום לא תקין'; end if;
  insert into split_settlements (senior_email, deputy_email, amount, direction, note, created_by, agreed_at)
  values (me, p_deputy, passed, case when open > 0 then 'to_deputy' else 'to_senior' end,
          case when p_part is not null then 'תשלום חלקי' end,
          coalesce((select nullif(name, '') from coaches where email = me), me),
          case when open < 0 then now() end); -- a payment from the deputy needs no confirmation
end $$;
grant execute on function settle_with_deputy(text, numeric, numeric) to signed_in;

/* The deputy confirms a payment from the senior coach. Returns `agreed`, or `unproved` as agree_to_collect does. */
create or replace function agree_to_payment(p_id bigint) returns text
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  me constant text := private.must_be_signed_in();
begin
  if not identity.has_own_key() then return 'unproved'; end if;
  update split_settlements set agreed_at = now() where id = p_id and deputy_email = me and agreed_at is null;
  return 'agreed';
end $$;
grant execute on function agree_to_payment(bigint) to signed_in;
