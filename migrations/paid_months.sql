-- Marking the months of a payment schedule as paid, with payments and receipts that may be recorded already.

drop function if exists discount_months(bigint[], bigint), money_for_month(bigint), mark_payment_paid(bigint, text, bigint[]),
  private.money_before(client_payments), private.left_of(client_debt_transactions);

/* Returns recorded money that may be for a month, and how much of it no month has used up. Its date is at most one month
   before the month begins (before today, for a month to come), or it has paid other months of the same period. A row without
   `id` is a receipt whose payment the coach has deleted from the trainee's account. */
create or replace function private.money_before(m client_payments)
returns table (id bigint, receipt_id bigint, txn_date date, category text, amount numeric, unused numeric)
language sql stable as $$
  with payments as (
    select * from client_debt_transactions
    where (client_email, coach_email, type, status) = (m.client_email, m.coach_email, 'payment', 'approved')
  ), recorded as (
    select id, receipt_id, txn_date, category, amount from payments
    where category is distinct from 'איפוס יתרה'
      and not exists (select from receipts r where r.id = receipt_id and cancelled_at is not null)
    union all
    select null, r.id, receipt_date, coalesce(payment_method, 'קבלה'), r.amount from receipts r
    where (client_email, coach_email) = (m.client_email, m.coach_email) and cancelled_at is null and not exists (
      select from payments p
      where receipt_id = r.id or receipt_id is null and p.amount = r.amount and abs(txn_date - receipt_date) < 14) -- it was recorded twice
  )
  select r.*, unused
  from recorded r cross join lateral (
    select r.amount - coalesce(sum(case when p.receipt_id = r.receipt_id then r.amount
                                   else coalesce(paid_parts[array_position(paid_with, r.id)], p.amount) end), 0) as unused,
           bool_or(abs(private.period_of(p) - private.period_of(m)) < 14) as is_of_period
    from client_payments p
    where paid and (client_email, coach_email) = (m.client_email, m.coach_email)
      and (r.id = any (paid_with) or p.receipt_id = r.receipt_id)
  ) months
  where unused >= greatest(1, least(r.amount, m.amount) / 20) -- 700 shekels for a month of 666.67 leave nothing to ask about
    and m.amount > 0 and (txn_date >= least(m.period_start, current_date) - interval '1 month' or is_of_period)
    and (r.id = any (m.other_payments) or r.receipt_id = any (m.other_receipts)) is not true
    and (abs(r.amount - m.amount) < 1 or not exists ( -- it was for something else
      select from client_debt_transactions c
      where (client_email, coach_email, type, c.amount) = (m.client_email, m.coach_email, 'charge', r.amount)
        and category is distinct from 'מנוי' and not by_receipt and abs(c.txn_date - r.txn_date) < 31))
$$;

/* Returns whether the caller may mark this month: its coach, a deputy while the trainee is still with that coach, and the
   owner. */
create or replace function private.may_mark(m client_payments) returns boolean
language sql stable as $$
  select m.coach_email is not distinct from as_coach() or is_admin()
    or is_deputy_client(m.client_email) and exists (select from clients where email = m.client_email and coach_email = m.coach_email)
$$;

/* Returns recorded money that may already be this month's, for the coach to choose from before marking it. The likeliest
   comes first. */
create or replace function money_for_month(p_id bigint)
returns table (id bigint, receipt_id bigint, txn_date date, category text, amount numeric, unused numeric)
language sql stable security definer set search_path = public, pg_temp as $$
  select found.* from client_payments m, private.money_before(m) found
  where m.id = p_id and not paid and private.may_mark(m)
  order by abs(txn_date - period_start), id
$$;

/*
 * Marks a month as paid. Returns the number of its receipt, not-found, already-paid or forbidden. A deputy may do this too.
 * The receipt is then the senior coach's, who must be the trainee's present coach. `p_paid_with` names recorded payments, and
 * `p_receipts` receipts without one, that already are this month's money: then only the rest is written. Without a rest, the
 * answer is `recorded`.
 */
create or replace function mark_payment_paid(
  p_id bigint, p_method text default null, p_paid_with bigint[] default '{}', p_receipts bigint[] default '{}'
) returns text
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  payment  client_payments;
  trainee  clients;
  r        receipts;
  recorded numeric;
begin
  if caller_email() is null then return 'forbidden'; end if;
  select * into payment from client_payments where id = p_id for update;
  select * into trainee from clients where email = payment.client_email;
  if trainee.email is null then return 'not-found'; end if;
  if payment.paid then return 'already-paid'; end if;
  if not private.may_mark(payment) then return 'forbidden'; end if;
  perform private.hold_receipts(payment.coach_email); -- another month can't use the same money at once

  select coalesce(sum(part), 0), coalesce(array_agg(id), '{}'), coalesce(array_agg(part), '{}')
  into recorded, payment.paid_with, payment.paid_parts
  from (
    select coalesce(m.id, private.write_payment(known)) as id,
           greatest(least(unused, payment.amount + unused - sum(unused) over (order by txn_date, m.id, receipt_id)), 0) as part
    from private.money_before(payment) m left join receipts known on known.id = receipt_id
    where m.id = any (p_paid_with) or m.id is null and receipt_id = any (p_receipts)
  ) chosen;
  if cardinality(payment.paid_with) < cardinality(p_paid_with || p_receipts) then
    raise exception 'התשלום השתנה בינתיים. רענן את הדף ונסה שוב.';
  end if;

  if recorded = 0 then
    select payment.other_payments || array_remove(array_agg(id), null),
           payment.other_receipts || array_remove(array_agg(receipt_id), null)
    into payment.other_payments, payment.other_receipts from private.money_before(payment);
  end if;
  if recorded = 0 or payment.amount - recorded >= 1 then -- 2,000 shekels lack some agorot for three times 666.67
    r.coach_email := payment.coach_email;
    r.client_email := trainee.email;
    r.client_name := private.shown_name(trainee.name, trainee.email);
    r.amount := payment.amount - recorded;
    r.description := format('ליווי עבור %s · %s', r.client_name, private.month_name(payment));
    r.payment_method := coalesce(nullif(p_method, ''), 'תשלום חודשי');
    r.receipt_date := current_date;
    r := private.write_receipt(r, caller_email());
  end if;

  payment.charge_id := private.charge_of(payment);
  if payment.is_dropped and (select private.is_written_off(d) from client_debt_transactions d where id = payment.charge_id) then
    -- Only money that came after the debt was written off is charged again. Otherwise, it would cover other debts.
    select coalesce(sum(part), 0) into recorded
    from unnest(payment.paid_with, payment.paid_parts) chosen (id, part) join client_debt_transactions d using (id)
    where not private.is_written_off(d);
    payment.charge_id := case when recorded + coalesce(r.amount, 0) = 0 then payment.charge_id end;
  end if;
  payment.wrote_charge := payment.charge_id is null and payment.amount > 0;
  if payment.wrote_charge then
    payment.charge_id := private.charge_month(payment, recorded + coalesce(r.amount, 0));
  end if;
  update client_payments set
    paid = true, paid_at = current_date, paid_by = caller_email(), receipt_id = r.id,
    paid_with = payment.paid_with, paid_parts = payment.paid_parts,
    other_payments = payment.other_payments, other_receipts = payment.other_receipts,
    charge_id = payment.charge_id, wrote_charge = payment.wrote_charge
  where id = p_id;
  return coalesce(r.receipt_number, 'recorded');
end $$;

/* Marks a month as unpaid again, cancels its receipt, and deletes the charge that was written with the mark. Returns ok,
   not-found or forbidden. Deputies may not do this. */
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
  if payment.wrote_charge then delete from client_debt_transactions where id = payment.charge_id; end if;
  update client_payments set
    paid = false, paid_at = null, paid_by = null, receipt_id = null, paid_with = '{}', paid_parts = '{}',
    charge_id = case when not wrote_charge then charge_id end, wrote_charge = false
  where id = p_id;
  return 'ok';
end $$;

/* Drops open months, for a coach who doesn't collect them here. Returns how many there were. */
create or replace function drop_months(p_months bigint[]) returns int
language sql security definer set search_path = public, pg_temp as $$
  with dropped as (
    update client_payments set is_dropped = true
    where id = any (p_months) and not paid and not is_dropped and (coach_email = as_coach() or is_admin())
    returning 1
  )
  select count(*)::int from dropped
$$;

/* Makes a charge that the coach has written by hand stand for months at another price: they share its sum. Returns false if
   it or the months aren't the caller's, or if these are paid or charged by now. */
create or replace function reprice_months(p_months bigint[], p_charge bigint) returns boolean
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform private.must_be_signed_in();
  update client_payments m set charge_id = d.id, amount = round(d.amount / cardinality(p_months), 2)
  from client_debt_transactions d
  where m.id = any (p_months) and not paid and charge_id is null and (m.coach_email = as_coach() or is_admin())
    and d.id = p_charge and (d.client_email, d.coach_email, type, category) = (m.client_email, m.coach_email, 'charge', 'מנוי');
  return found;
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
grant execute on function money_for_month(bigint), mark_payment_paid(bigint, text, bigint[], bigint[]), unmark_payment_paid(bigint),
  drop_months(bigint[]), reprice_months(bigint[], bigint), tell_apart(bigint, bigint, bigint) to signed_in;
