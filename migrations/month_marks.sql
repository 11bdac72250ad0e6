-- The buttons of the payment schedule: a coach marks a month as paid, takes the mark back, or drops months.

/* Returns a month, and locks its trainee's account if the caller may change it. Others could lock everybody out. */
create or replace function private.hold_month(p_id bigint) returns client_payments
language plpgsql as $$
begin
  perform from clients where email = (
    select client_email from client_payments
    where id = p_id and (coach_email = as_coach() or is_admin() or is_deputy_client(client_email))) for no key update;
  return (select m from client_payments m where id = p_id);
end $$;

/*
 * Marks a month as paid. `p_paid_now` is the money that comes now, by default the month's price: it gets a receipt. The rest
 * is recorded already. Returns the receipt's number, not-found, already-paid or forbidden, or `recorded` if no money comes
 * now. A deputy may do this too. The receipt is then the senior coach's, who must be the trainee's present coach.
 */
create or replace function mark_payment_paid(p_id bigint, p_method text default null, p_paid_now numeric default null)
returns text
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  m       client_payments := private.hold_month(p_id);
  trainee clients;
  r       receipts;
  payment bigint;
begin
  if caller_email() is null then return 'forbidden'; end if;
  select * into trainee from clients where email = m.client_email;
  if m.id is null or m.hidden_by is not null or trainee.email is null then return 'not-found'; end if;
  if m.paid then return 'already-paid'; end if;
  if m.coach_email is distinct from as_coach() and not is_admin()
    and not (is_deputy_client(m.client_email) and trainee.coach_email = m.coach_email) then return 'forbidden'; end if;
  -- A deputy with a share of the receipt could otherwise choose what the senior coach owes them.
  if not p_paid_now between 0 and m.amount then raise exception 'יש להזין סכום תקין'; end if;

  if p_paid_now is distinct from 0 then
    r.coach_email := m.coach_email;
    r.client_email := trainee.email;
    r.client_name := private.shown_name(trainee.name, trainee.email);
    r.amount := coalesce(p_paid_now, m.amount);
    r.description := format('ליווי עבור %s · %s', r.client_name, private.month_name(m));
    r.payment_method := coalesce(nullif(p_method, ''), 'תשלום חודשי');
    r.receipt_date := current_date;
    r := private.write_receipt(r, caller_email(), p_for_months => '{}');
  end if;
  payment := (select id from client_debt_transactions where receipt_id = r.id);
  perform private.pay_month(m, private.left_over(m.client_email, m.coach_email), payment);
  update client_payments set receipt_id = r.id where id = p_id;
  -- If nobody asks for the month, its charge goes with the money: the coach may cancel the receipt before the mark.
  update client_debt_transactions set with_payment = payment
  where m.is_dropped and id = (select charge_id from client_payments where id = p_id);
  return coalesce(r.receipt_number, 'recorded');
end $$;

/* Marks a month as unpaid again, and cancels the receipt that was issued with the mark. Returns ok, not-found or forbidden.
   Deputies may not do this. */
create or replace function unmark_payment_paid(p_id bigint) returns text
language plpgsql security definer set search_path = public, pg_temp set timezone = 'Asia/Jerusalem' as $$
declare
  m client_payments := private.hold_month(p_id);
begin
  if caller_email() is null then return 'forbidden'; end if;
  if m.id is null then return 'not-found'; end if;
  if m.coach_email is distinct from as_coach() and not is_admin() then return 'forbidden'; end if;
  perform private.unpay(array[p_id]);
  update client_payments set is_unmarked = true where id = p_id; -- first, or what is left over would pay it again
  perform private.cancel_receipt(m.receipt_id, 'בוטל סימון התשלום');
  return 'ok';
end $$;

/* Drops open months, for a coach who doesn't ask for them. First, what is left over pays them, unless charged or older
   months need it. If it is only a part of a month's price, the price falls to this part. Returns how many months
   there were. */
create or replace function drop_months(p_months bigint[]) returns int
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  m      client_payments;
  months bigint[];
  needed numeric;                                      -- by the other months
  money  numeric;
begin
  perform private.must_be_signed_in();
  select * into m from client_payments where id = p_months[1] and (coach_email = as_coach() or is_admin());
  money := private.left_over(m.client_email, m.coach_email);
  months := array(
    select id from client_payments
    where id = any (p_months) and (client_email, coach_email) = (m.client_email, m.coach_email)
      and not paid and not is_dropped
    order by period_start);
  select coalesce(sum(amount), 0) into needed from client_payments
  where (client_email, coach_email) = (m.client_email, m.coach_email) and not paid and not is_dropped and id <> all (months)
    and (charge_id is not null or period_start < (select min(period_start) from client_payments where id = any (months)));
  perform private.pay_months(months, money - needed);
  money := private.left_over(m.client_email, m.coach_email) - needed;
  perform private.uncharge(array(select id from client_payments where id = any (months) and not paid));
  select * into m from client_payments where id = any (months) and not paid order by period_start limit 1;
  if private.unless_small(money) > 0 and m.id is not null then
    update client_payments set amount = least(amount, money) where id = m.id returning * into m;
    perform private.pay_month(m, money);
  end if;
  update client_payments set is_let_go = true where id = any (months);
  return cardinality(months);
end $$;
grant execute on function mark_payment_paid(bigint, text, numeric), unmark_payment_paid(bigint), drop_months(bigint[])
  to signed_in;
