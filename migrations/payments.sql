-- The months of a trainee's current period, and which of them are paid. Pages can only read them: the schedule follows
-- the trainee's plan, and marking a month as paid issues its receipt.

create table if not exists client_payments (
  id             bigint generated always as identity primary key,
  client_email   text not null,
  coach_email    text not null,
  seq            int not null check (seq >= 1),         -- the 2 in "payment 2 of 3"
  total          int not null check (total >= 1),       -- the 3
  period_start   date not null,
  period_end     date not null,
  amount         numeric(10,2) not null check (amount >= 0),
  paid           boolean not null default false,
  paid_at        date,
  paid_by        text,
  receipt_id     bigint,
  created_at     timestamptz not null default now(),
  -- Payments and receipts of the same amount that, as the coach has said, aren't for this month.
  other_payments bigint[] not null default '{}',
  other_receipts bigint[] not null default '{}',
  unique (client_email, coach_email, period_start)
);
create index if not exists idx_payments_client on client_payments (client_email, seq);
create index if not exists idx_payments_coach on client_payments (coach_email);
alter table client_payments enable row level security;

drop policy if exists pay_sel on client_payments;
create policy pay_sel on client_payments for select to signed_in using (
  coach_email = (select as_coach()) or (select is_admin()));

drop policy if exists dep_sel_client_payments on client_payments;
create policy dep_sel_client_payments on client_payments for select to signed_in using (
  (coach_email, client_email) in (select * from deputy_threads()));

/* Returns the number of months of a plan type. Any other plan is a manual one, without a schedule or renewals. */
create or replace function plan_months(p_plan text) returns int
language sql immutable parallel safe as $$
  select (amounts() -> 'planMonths' ->> p_plan)::int
$$;
grant execute on function plan_months(text) to signed_in;

/* Returns what a trainee pays per month: their own price, which may be 0, or the coach's price for the whole plan
   divided by its months. Coaches type their price list by hand, so entries that aren't numbers are ignored. */
create or replace function private.monthly_price(trainee clients) returns numeric
language sql stable as $$
  select coalesce(trainee.subscription_price, (
    select round((plan_prices ->> trainee.plan_type)::numeric / plan_months(trainee.plan_type), 2)
    from coaches
    where email = trainee.coach_email and plan_prices ->> trainee.plan_type ~ '^\d{1,7}(\.\d+)?$'))
$$;

/* Updates the schedule to match the trainee's plan and price. Runs whenever the trainee's card is opened. Paid months
   don't change, and open months keep their ids, so that two open cards can both mark them. Returns the number of months,
   or 0 if there is nothing to schedule or the caller has no right to it. */
create or replace function build_payment_schedule(p_client text) returns int
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  trainee clients;
  months  int;
  monthly numeric;
begin
  select * into trainee from clients
  where email = p_client and (coach_email = as_coach() or is_deputy_client(email) or is_admin());
  months := plan_months(trainee.plan_type);
  monthly := private.monthly_price(trainee);
  if trainee.coach_email is null or months is null or monthly is null then return 0; end if;

  -- Every month is counted from the start: after 31 January comes 28 February, and then 31 March again.
  with month as (
    select seq, (trainee.coaching_start + make_interval(months => seq - 1))::date as period_start,
           (trainee.coaching_start + make_interval(months => seq))::date as period_end
    from generate_series(1, months) as seq
  ), of_another_schedule as (
    delete from client_payments
    where client_email = trainee.email and coach_email = trainee.coach_email and not paid
      and period_start not in (select period_start from month)
  )
  insert into client_payments as stored
    (client_email, coach_email, seq, total, period_start, period_end, amount)
  select trainee.email, trainee.coach_email, seq, months, period_start, period_end, monthly from month
  on conflict (client_email, coach_email, period_start) do update
  set seq = excluded.seq, total = excluded.total, period_end = excluded.period_end,
      amount = case when stored.paid then stored.amount else excluded.amount end;
  return months;
end $$;
grant execute on function build_payment_schedule(text) to signed_in;

/* Marks a month as paid and issues its receipt. Returns the receipt's number, or not-found, already-paid or forbidden. A
   deputy may do this too. The receipt is then the senior coach's, who must be the trainee's present coach. */
create or replace function mark_payment_paid(p_id bigint, p_method text default null) returns text
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  months constant text[] := '{ינואר,פברואר,מרץ,אפריל,מאי,יוני,יולי,אוגוסט,ספטמבר,אוקטובר,נובמבר,דצמבר}';
  payment client_payments;
  trainee clients;
  month   int;
  r       receipts;
begin
  if caller_email() is null then return 'forbidden'; end if;
  select * into payment from client_payments where id = p_id for update;
  select * into trainee from clients where email = payment.client_email;
  if trainee.email is null then return 'not-found'; end if;
  if payment.paid then return 'already-paid'; end if;
  if not (payment.coach_email is not distinct from as_coach() or is_admin()
          or payment.coach_email = trainee.coach_email and is_deputy_client(trainee.email)) then
    return 'forbidden';
  end if;

  month := extract(month from payment.period_start);
  r.coach_email := payment.coach_email;
  r.client_email := trainee.email;
  r.client_name := coalesce(nullif(trainee.name, ''), split_part(trainee.email, '@', 1));
  r.amount := payment.amount;
  r.description := format('ליווי עבור %s · חודש %s %s · תשלום %s מתוך %s',
                          r.client_name, month, months[month], payment.seq, payment.total);
  r.payment_method := coalesce(nullif(p_method, ''), 'תשלום חודשי');
  r.receipt_date := current_date;
  r := private.write_receipt(r, caller_email());

  update client_payments set paid = true, paid_at = current_date, paid_by = caller_email(), receipt_id = r.id
  where id = p_id;
  return r.receipt_number;
end $$;

/* Marks a month as unpaid again and cancels its receipt. Returns ok, not-found or forbidden. Deputies may not do this. */
create or replace function unmark_payment_paid(p_id bigint) returns text
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  payment client_payments;
begin
  if caller_email() is null then return 'forbidden'; end if;
  select * into payment from client_payments where id = p_id for update;
  if payment.id is null then return 'not-found'; end if;
  if payment.coach_email is distinct from as_coach() and not is_admin() then return 'forbidden'; end if;
  perform private.cancel_receipt(payment.receipt_id, 'בוטל סימון התשלום');
  update client_payments set paid = false, paid_at = null, paid_by = null, receipt_id = null where id = p_id;
  return 'ok';
end $$;

/* Records that a payment or receipt isn't this month's money counted twice, as the coach has said. Returns false if the
   month isn't the caller's. */
create or replace function tell_apart(p_month bigint, p_payment bigint default null, p_receipt bigint default null)
returns boolean
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform private.must_be_signed_in();
  update client_payments set
    other_payments = array_remove(other_payments, p_payment) || array_remove(array[p_payment], null),
    other_receipts = array_remove(other_receipts, p_receipt) || array_remove(array[p_receipt], null)
  where id = p_month and (coach_email = as_coach() or is_admin());
  return found;
end $$;
grant execute on function mark_payment_paid(bigint, text), unmark_payment_paid(bigint),
  tell_apart(bigint, bigint, bigint) to signed_in;
