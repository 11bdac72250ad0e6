-- What a studio sells: packages of sessions or months, and the trainees' orders for them.

create table if not exists studio_packages (
  id          bigint generated always as identity primary key,
  owner_email text not null,
  name        text not null,
  kind        text not null check (kind in ('sessions', 'period')),
  sessions    int default 0,                      -- for a punch card
  months      int default 0,                      -- for a coaching period
  price       int default 0,                      -- shekels
  active      boolean default true,
  created_at  timestamptz not null default now()
);
create index if not exists idx_studio_packages_owner on studio_packages (owner_email);
call private.people_write('studio_packages');

-- An order copies the package, so that it stays as it was when ordered.
create table if not exists studio_package_orders (
  id           bigint generated always as identity primary key,
  owner_email  text not null,
  client_email text not null,
  package_id   bigint,
  name         text,
  kind         text,
  sessions     int default 0,
  months       int default 0,
  price        int default 0,
  status       text not null default 'requested', -- requested, active, rejected
  applied      boolean not null default false,    -- the package was added to the trainee's row
  created_at   timestamptz not null default now(),
  approved_at  timestamptz
);
create index if not exists idx_package_orders_owner on studio_package_orders (owner_email, status);
create index if not exists idx_package_orders_client on studio_package_orders (client_email);
call private.people_write('studio_package_orders');

create policy sp_sel on studio_packages for select to signed_in using (
  owner_email in (select my_studios()) or (select is_admin()));

create policy sp_all on studio_packages for all to signed_in using (
  owner_email = (select caller_email()) or (select is_admin()));

/* Fills a trainee's order from the studio's catalogue, whatever content and price were sent. */
create or replace function fn_studio_order() returns trigger
language plpgsql set search_path = public, pg_temp as $$
begin
  select owner_email, name, kind, sessions, months, price
  into new.owner_email, new.name, new.kind, new.sessions, new.months, new.price
  from studio_packages where id = new.package_id and active;
  -- Ordered on two devices, a package would be approved and paid twice.
  perform pg_advisory_xact_lock(hashtextextended('package order ' || new.client_email, 0));
  if new.owner_email is not null and exists (
    select from studio_package_orders
    where client_email = new.client_email and package_id = new.package_id and status = 'requested') then
    raise exception 'החבילה הזו כבר ממתינה לאישור';
  end if;
  new.applied := false;
  new.approved_at := null;
  return new;
end $$;

create or replace trigger trg_studio_order before insert on studio_package_orders for each row
  when (current_user = 'signed_in' and new.client_email = caller_email() and new.owner_email is distinct from caller_email())
  execute function fn_studio_order();

create policy spo_sel on studio_package_orders for select to signed_in using (
  client_email = (select caller_email()) or owner_email = (select as_coach()) or (select is_admin()));

create policy spo_ins on studio_package_orders for insert to signed_in with check (
  client_email = (select caller_email()) and owner_email = (select my_studio()) and status = 'requested'
  or owner_email = (select as_coach()) and client_email in (select my_studio_members())
  or (select is_admin()));

create policy spo_upd on studio_package_orders for update to signed_in using (
  owner_email = (select as_coach()) or (select is_admin()));

create policy spo_del on studio_package_orders for delete to signed_in using (
  owner_email = (select as_coach()) or (select is_admin()));

-- Packages are applied to trainees only here, always together with the order that records it.

/* Gives a trainee what they ordered, and charges its price. `p_is_paid`: they have paid it, and get a receipt. Members of
   another coach have no account with the studio. */
create or replace function private.apply_package(p_studio text, p_order studio_package_orders, p_is_paid boolean)
returns table (sessions_remaining int, coaching_end date)
language plpgsql set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
#variable_conflict use_column
declare
  trainee clients;
  starts  date;
  r       receipts;
begin
  select * into trainee from clients where email = p_order.client_email for no key update;
  if not found then raise exception 'לקוח לא נמצא'; end if;
  if trainee.is_asked then raise exception 'המתאמן עוד לא אישר את הבקשה שלך. נסה שוב אחרי שיאשר'; end if;
  if trainee.studio_owner_email <> p_studio then
    raise exception 'המתאמן רשום בסטודיו אחר%', case when trainee.coach_email = p_studio
      then '. שמור בכרטיס שלו "ליווי (תקופה)", ואז נסה שוב.' else '' end;
  end if;
  if trainee.coach_email is distinct from p_studio then
    if p_order.kind = 'period' then raise exception 'חבילת ליווי מוחלת רק על מתאמנים שלך'; end if;
    if trainee.studio_owner_email is null then raise exception 'המתאמן כבר לא רשום בסטודיו'; end if;
  end if;

  if trainee.coach_email = p_studio and p_order.price > 0 then
    r.coach_email := p_studio;
    r.client_email := trainee.email;
    r.client_name := private.shown_name(trainee.name, trainee.email);
    r.amount := p_order.price;
    r.description := p_order.name;
    r.receipt_date := current_date;
    -- Owed in any case, so it stays if the receipt is cancelled.
    insert into client_debt_transactions
      (client_email, coach_email, type, category, amount, description, txn_date, created_by)
    values (r.client_email, p_studio, 'charge', case p_order.kind when 'period' then 'מנוי' else 'אימון' end, r.amount,
            r.description, r.receipt_date, private.coach_name());
    if p_is_paid then perform private.write_receipt(r, p_for_months => '{}'); end if;
  end if;

  -- Ending a freeze early subtracts the days that are left of it.
  starts := greatest(
    case when private.has_period(trainee) then trainee.coaching_end end, trainee.frozen_until, current_date);
  return query update clients set
    sessions_remaining = coalesce(sessions_remaining, 0)
      + case p_order.kind when 'sessions' then coalesce(p_order.sessions, 0) else 0 end,
    -- A day that the month doesn't have runs over into the next: 31 January plus one month is 3 March.
    coaching_end = case p_order.kind when 'period'
      then (date_trunc('month', starts) + make_interval(months => coalesce(p_order.months, 0)))::date
        + extract(day from starts)::int - 1
      else coaching_end end,
    coaching_start = case when p_order.kind = 'period' and not private.has_period(trainee)
      then current_date else coaching_start end,
    client_type = case p_order.kind
      when 'period' then case client_type when 'studio' then 'both' else coalesce(client_type, 'coaching') end
      -- A trainee without a type keeps the period that is running, and another coach.
      else case client_type when 'coaching' then 'both'
        else coalesce(client_type,
          case when coaching_end >= current_date or coach_email <> p_studio then 'both' else 'studio' end) end end,
    studio_owner_email = p_studio
  where email = p_order.client_email
  returning sessions_remaining, coaching_end;
end $$;

/* Approves a trainee's order, with the package as it was when ordered. Returns what the trainee has now, or nothing if
   the order was already decided. */
create or replace function approve_package_order(p_order bigint, p_is_paid boolean default false)
returns table (sessions_remaining int, coaching_end date)
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  asked studio_package_orders;
begin
  perform private.must_be_signed_in();
  update studio_package_orders set status = 'active', applied = true, approved_at = now()
  where id = p_order and status = 'requested' and (owner_email = as_coach() or is_admin())
  returning * into asked;
  if found then return query select * from private.apply_package(asked.owner_email, asked, p_is_paid); end if;
end $$;

/* Gives a trainee a package from the catalogue of the caller's studio. */
create or replace function give_package(p_client text, p_package bigint, p_is_paid boolean default false)
returns table (sessions_remaining int, coaching_end date)
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  me    constant text := private.must_be_signed_in();
  given studio_package_orders;
begin
  insert into studio_package_orders
    (owner_email, client_email, package_id, name, kind, sessions, months, price, status, applied, approved_at)
  select owner_email, p_client, id, name, kind, coalesce(sessions, 0), coalesce(months, 0),
    coalesce(price, 0), 'active', true, now()
  from studio_packages where id = p_package and owner_email = as_coach() and active
  returning * into given;
  if not found then raise exception 'החבילה לא נמצאה'; end if;
  return query select * from private.apply_package(me, given, p_is_paid);
end $$;
grant execute on function approve_package_order(bigint, boolean), give_package(text, bigint, boolean) to signed_in;

/* Returns how many requests wait for the caller, a studio's owner: for packages, and to teach a class that hasn't begun. */
create or replace function studio_waiting() returns table (orders int, teachers int)
language sql stable set search_path = public, pg_temp as $$
  select
    (select count(*)::int from studio_package_orders where owner_email = as_coach() and status = 'requested'),
    (select count(*)::int from studio_coach_bookings b join studio_slots s on s.id = b.slot_id
     where b.owner_email = as_coach() and b.status = 'pending' and s.slot_start > now() and s.status <> 'cancelled')
$$;
grant execute on function studio_waiting() to signed_in;
