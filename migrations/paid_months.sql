-- Which charge asks for a month, and which payment has paid it.
--
-- A month is charged by the coach, by the automatic renewal, or, if neither has done so, by its own payment. Each charge
-- names its months (`for_months`), and the newest one counts. A charge for the next period names none until that period
-- begins.
-- Everything goes through these procedures:
--   private.charge_months  a charge takes its months
--   private.pay_months     money that is left over pays months
--   private.take_payment   a payment arrives
--   private.undo           a charge or payment was deleted
--   private.hide_months    another period has the months, or their renewal was taken back
--   reset_debt             what is owed is written off
-- "Left over" is what was paid, less what was charged, plus the price of charged months that aren't paid (private.accounts).

/* Returns a month as receipts and charges name it. */
create or replace function private.month_name(m client_payments) returns text
language sql immutable as $$
  select format('חודש %s %s · תשלום %s מתוך %s', extract(month from m.period_start),
    ('{ינואר,פברואר,מרץ,אפריל,מאי,יוני,יולי,אוגוסט,ספטמבר,אוקטובר,נובמבר,דצמבר}'::text[])
      [extract(month from m.period_start)],
    m.seq, m.total)
$$;

/* Locks a trainee's account, and returns what is left over in it. */
create or replace function private.left_over(p_client text, p_coach text) returns numeric
language plpgsql as $$
begin
  perform from clients where email = p_client for no key update;
  return coalesce((select left_over from private.accounts(array[p_client]) where coach_email = p_coach), 0);
end $$;

/* Takes months away from the charges that ask for them. These fall by the months' price, and disappear at 0. */
create or replace function private.uncharge(p_months bigint[]) returns void
language plpgsql as $$
begin
  update client_debt_transactions d set
    amount = d.amount - price,
    for_months = nullif(array(select month from unnest(for_months) month where month <> all (p_months)), '{}')
  from (select charge_id, sum(amount) as price from client_payments where id = any (p_months) group by charge_id) m
  where d.id = charge_id;
  delete from client_debt_transactions
  where id in (select charge_id from client_payments where id = any (p_months)) and for_months is null and amount = 0;
  update client_payments set charge_id = null, amount = case when paid then amount else list_price end
  where id = any (p_months);
end $$;

/* Divides a sum among months, to the agora. */
create or replace function private.divide(p_sum numeric, p_months bigint[]) returns void
language sql as $$
  update client_payments set let_off = 0,
    amount = round(p_sum * place / cardinality(p_months), 2) - round(p_sum * (place - 1) / cardinality(p_months), 2)
  from unnest(p_months) with ordinality month (id, place) where client_payments.id = month.id
$$;

/* Makes a charge ask for months, instead of earlier charges. The months share its sum. What is left over pays them. */
create or replace function private.charge_months(p_charge client_debt_transactions, p_months bigint[]) returns void
language plpgsql as $$
begin
  perform from clients where email = p_charge.client_email for no key update;
  perform private.uncharge(p_months);
  update client_payments set charge_id = p_charge.id where id = any (p_months);
  perform private.divide(p_charge.amount, p_months);
  update client_debt_transactions set for_months = p_months where id = p_charge.id;
  perform private.settle(p_charge.client_email, p_charge.coach_email, p_months);
end $$;

/* Gives months to the charges that wait for the next period: as many as the charge's sum comes to, at least one. A sum of
   more than three quarters is the whole period at a discount. If it comes to more than there are, the rest waits on. Returns
   the months that are left. */
create or replace function private.end_wait(p_client text, p_coach text, p_months bigint[]) returns bigint[]
language plpgsql as $$
declare
  charge client_debt_transactions;
  price  numeric;
  beyond numeric;
  places int;
begin
  for charge in
    select * from client_debt_transactions
    where (client_email, coach_email, type) = (p_client, p_coach, 'charge') and for_months = '{}' and written_off is null
    order by id
  loop
    exit when cardinality(p_months) = 0;
    select nullif(list_price, 0) into price from client_payments where id = p_months[1];
    places := greatest(round(charge.amount / price), 1);
    if places > 0.75 * cardinality(p_months) then places := cardinality(p_months); end if;
    beyond := charge.amount - price * cardinality(p_months);
    if private.is_enough(beyond, price) then
      insert into client_debt_transactions
        (client_email, coach_email, type, origin, category, amount, description, note, txn_date, created_by, for_months)
      values (p_client, p_coach, 'charge', charge.origin, charge.category, beyond, charge.description, charge.note,
              charge.txn_date, charge.created_by, '{}');
      charge.amount := charge.amount - beyond;
      update client_debt_transactions set amount = charge.amount where id = charge.id;
    end if;
    perform private.charge_months(charge, p_months[:places]);
    p_months := p_months[places + 1:];
  end loop;
  return p_months;
end $$;

/* Writes the charge of a month that is paid and that nobody has charged. */
create or replace function private.charge_paid_month(m client_payments) returns void
language plpgsql set timezone = 'Asia/Jerusalem' as $$
declare
  charge bigint;
begin
  if m.amount = 0 then return; end if;
  insert into client_debt_transactions
    (client_email, coach_email, type, origin, category, amount, description, txn_date, created_by, for_months)
  values (m.client_email, m.coach_email, 'charge', 'month', 'מנוי', m.amount, private.month_name(m),
          least(m.period_start, current_date), caller_email(), array[m.id])
  returning id into charge;
  update client_payments set charge_id = charge where id = m.id;
end $$;

drop function if exists private.pay_month(client_payments, bigint);
/* Marks a month as paid with this money. If at most a shekel is missing, the month costs what came: people pay three months
   for 2,000 shekels with 666 each. `p_payment` is the payment that has paid it; by default the newest that still counts, for
   money that was left over. */
create or replace function private.pay_month(m client_payments, p_money numeric, p_payment bigint default null) returns void
language plpgsql set timezone = 'Asia/Jerusalem' as $$
declare
  missing constant numeric := case when private.is_enough(p_money, m.amount) then greatest(m.amount - p_money, 0) else 0 end;
begin
  m.amount := m.amount - missing;
  update client_debt_transactions set amount = amount - missing where missing > 0 and id = m.charge_id;
  update client_payments set paid = true, paid_at = current_date, paid_by = caller_email(), is_unmarked = false,
    amount = m.amount, let_off = let_off + missing
  where id = m.id;
  if m.charge_id is null then perform private.charge_paid_month(m); end if;
  update client_debt_transactions set for_months = for_months || m.id
  where id = coalesce(p_payment, (
    select id from client_debt_transactions p
    where (client_email, coach_email, type, status) = (m.client_email, m.coach_email, 'payment', 'approved')
      and origin is null
      and not exists (select from receipts where id = receipt_id and cancelled_at is not null)
      and not exists (select from client_debt_transactions sold where with_payment = p.id)
    order by coalesce(for_months = '{}', false), id desc limit 1));
end $$;

/* Pays those of these months that the money covers: first one that costs exactly what was paid, then charged ones, then the
   oldest. None is paid in part. */
create or replace function private.pay_months(p_months bigint[], p_money numeric, p_payment bigint default null) returns void
language plpgsql as $$
declare
  m client_payments;
begin
  for m in
    select * from client_payments where id = any (p_months) and not paid and amount > 0
    order by private.unless_small(
        amount - coalesce((select p.amount from client_debt_transactions p where id = p_payment), p_money)) <> 0,
      charge_id is null, period_start, id
  loop
    exit when p_money <= 0;
    continue when not private.is_enough(p_money, m.amount);
    perform private.pay_month(m, p_money, p_payment);
    p_money := p_money - m.amount;
  end loop;
end $$;

/* Returns the open months: those that have begun or are charged, or all that are left if what is left over covers them. */
create or replace function private.due_months(p_client text, p_coach text, p_left_over numeric) returns setof bigint
language sql stable set timezone = 'Asia/Jerusalem' as $$
  select id
  from (select id, period_start, charge_id, sum(amount) over () as all_left from client_payments
        where (client_email, coach_email) = (p_client, p_coach) and not paid and not is_dropped) m
  where period_start <= current_date or charge_id is not null or all_left <= p_left_over + 1
$$;

/* Pays those of these months that are due with what is left over. By default all, but for those whose mark the coach has
   taken back: they stay open beside their money. So does what had paid a dropped month that is hidden now. */
create or replace function private.settle(p_client text, p_coach text, p_months bigint[] default null) returns void
language plpgsql as $$
declare
  money constant numeric := private.left_over(p_client, p_coach);
  held  constant numeric := coalesce((
    select sum(amount) from client_payments
    where (client_email, coach_email) = (p_client, p_coach) and id <> all (coalesce(p_months, '{}'))
      and (is_unmarked and not is_dropped
        or hidden_by > 0 and paid_at is not null and (is_let_go or written_off is not null))), 0);
begin
  if money <= held then return; end if;
  perform private.pay_months(array(
    select id from private.due_months(p_client, p_coach, money) due join client_payments on id = due
    where case when p_months is null then not is_unmarked else id = any (p_months) end), money - held);
end $$;

/* Lets an approved payment pay what it is for. Without months in `for_months`, it pays what the trainee owes for other
   things if that is its exact sum. Otherwise it pays the months that are due. */
create or replace function private.take_payment(p client_debt_transactions) returns void
language plpgsql as $$
declare
  left_over constant numeric := private.left_over(p.client_email, p.coach_email); -- with this payment
begin
  if p.for_months = '{}' then return; end if;
  if p.for_months is null and left_over = 0 then -- it was the exact sum of the other debts
    update client_debt_transactions set for_months = '{}' where id = p.id;
    return;
  end if;
  update client_debt_transactions set for_months = null where id = p.id; -- pay_months names those that it covers
  perform private.pay_months(
    coalesce(p.for_months, array(select private.due_months(p.client_email, p.coach_email, left_over))),
    greatest(p.amount, left_over), p.id);
end $$;

/* Refuses to name months of another trainee or coach, or one twice. Whoever wrote the row could change them with it. */
create or replace function private.check_months() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  added constant bigint[] := array(
    select id from unnest(new.for_months) id where id <> all (coalesce(old.for_months, '{}')));
begin
  if cardinality(added) <> (
    select count(*) from client_payments
    where id = any (added) and (client_email, coach_email) = (new.client_email, new.coach_email)) then
    raise exception 'החודש השתנה בינתיים. רענן את הדף ונסה שוב.';
  end if;
  return null;
end $$;

create or replace trigger trg_check_months after insert or update of for_months on client_debt_transactions
  for each row when (new.for_months <> '{}') execute function private.check_months();

/* Lets a new charge take its months, and a payment pay. A payment that a trainee reports does so once it is approved. */
create or replace function private.enter() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  if new.type = 'payment' then perform private.take_payment(new);
  else
    perform private.charge_months(new, new.for_months);
    perform private.settle(new.client_email, new.coach_email); -- they may cost less than before
  end if;
  return null;
end $$;

create or replace trigger trg_enter after insert on client_debt_transactions
  for each row when (new.status = 'approved' and new.origin is distinct from 'month'
    and (new.type = 'payment' or new.for_months <> '{}'))
  execute function private.enter();
create or replace trigger trg_enter_approved after update of status on client_debt_transactions
  for each row when (new.status = 'approved' and old.status <> 'approved') execute function private.enter();

/* Makes months unpaid again. The charges that were written for them disappear. */
create or replace function private.unpay(p_months bigint[]) returns void
language sql as $$
  update client_debt_transactions set
    for_months = nullif(array(select month from unnest(for_months) month where month <> all (p_months)), '{}')
  where type = 'payment' and for_months && p_months
    and client_email in (select client_email from client_payments where id = any (p_months));
  -- The full price returns.
  update client_debt_transactions d set amount = d.amount + missing
  from (select charge_id, sum(let_off) as missing from client_payments where id = any (p_months) group by charge_id) m
  where d.id = charge_id and missing > 0;
  update client_payments set paid = false, paid_at = null, paid_by = null, receipt_id = null,
    amount = amount + let_off, let_off = 0
  where id = any (p_months);
  select private.uncharge(array(
    select m.id from client_payments m left join client_debt_transactions d on d.id = charge_id
    where m.id = any (p_months) and coalesce(origin = 'month', d.id is null)));
$$;

/* Opens months whose money was taken back, unless other money pays them: what is left over, or else what has paid a later
   month, so that the last month is the one that is owed. `p_money`: what was taken back of the money for months. If it was
   part of what had paid for months to come, these open too, from the last on. Nobody would ask for dropped months, so they
   keep their money. */
create or replace function private.reopen(
  p_client text, p_coach text, p_months bigint[], p_money numeric default 0
) returns void
language plpgsql set timezone = 'Asia/Jerusalem' as $$
declare
  m       client_payments;
  later   client_payments;
  payment bigint;
  missing numeric;
begin
  perform private.unpay(p_months);
  perform private.settle(p_client, p_coach);
  for m in
    select * from client_payments
    where id = any (p_months) and not paid and not is_dropped and not is_unmarked and amount > 0
      and (period_start <= current_date or charge_id is not null)
    order by period_start, id
  loop
    select * into later from client_payments l
    where (client_email, coach_email) = (p_client, p_coach)
      and paid and period_start > m.period_start and private.is_enough(amount, m.amount) and not is_let_go and written_off is null
      and exists (
        select from client_debt_transactions
        where client_email = p_client and type = 'payment' and l.id = any (for_months))
    order by period_start desc, id desc limit 1;
    exit when not found;
    payment := (
      select max(id) from client_debt_transactions
      where client_email = p_client and type = 'payment' and later.id = any (for_months));
    perform private.unpay(array[later.id]);
    perform private.pay_month(m, later.amount, payment);
    update client_payments set receipt_id = later.receipt_id where id = m.id;
  end loop;
  missing := least(p_money, -private.left_over(p_client, p_coach));
  for later in
    select l.* from client_payments l join client_debt_transactions d on d.id = charge_id and origin = 'month'
    where (l.client_email, l.coach_email) = (p_client, p_coach) and paid and period_start > current_date
      and not is_let_go and l.written_off is null
    order by period_start desc, l.id desc
  loop
    exit when private.unless_small(missing) <= 0;
    perform private.unpay(array[later.id]);
    missing := missing - later.amount;
  end loop;
end $$;

/* Hides months for a period (see the states in payments.sql), or shows them again if that is null. Hidden months ask for
   nothing, and what had paid them is left over. If it still is when they are shown, it pays them again. What the coach has
   charged by hand for them alone waits for them, or for the next period. */
create or replace function private.hide_months(p_months bigint[], p_hider int) returns void
language plpgsql as $$
declare
  were_paid constant client_payments[] := array(select m from client_payments m where id = any (p_months) and paid);
  charge    client_debt_transactions;
  again     client_payments;
  money     numeric;
  payment   bigint;
begin
  if p_hider is not null then
    perform private.unpay(array(select id from unnest(were_paid)));
    with waiting as (
      update client_debt_transactions set for_months = '{}', hidden_months = for_months
      where id in (select charge_id from client_payments where id = any (p_months))
        and for_months <@ p_months and origin is null
      returning id
    )
    update client_payments set charge_id = null from waiting where charge_id = waiting.id;
    perform private.uncharge(p_months);
    update client_payments m set hidden_by = p_hider where id = any (p_months);
    -- Remembers the payment.
    update client_payments m set paid_at = was.paid_at, amount = was.amount + was.let_off, receipt_id = was.receipt_id
    from unnest(were_paid) was where m.id = was.id;
    return;
  end if;

  update client_payments set hidden_by = null where id = any (p_months);
  for charge in
    select * from client_debt_transactions
    where client_email = (select client_email from client_payments where id = p_months[1]) and for_months = '{}'
      and written_off is null and hidden_months && p_months
  loop
    perform private.charge_months(charge, array(
      select id from client_payments where id = any (charge.hidden_months) and hidden_by is null order by period_start));
  end loop;
  for again in
    select * from client_payments where id = any (p_months) and paid_at is not null and not paid order by period_start
  loop
    money := private.left_over(again.client_email, again.coach_email);
    if private.is_enough(money, again.amount) then
      payment := (
        select id from client_debt_transactions where receipt_id = again.receipt_id and type = 'payment' and by_receipt);
      perform private.pay_month(again, money, payment);
      -- Nobody would ask for a dropped month without its payment.
      update client_debt_transactions set with_payment = payment
      where (again.is_let_go or again.written_off is not null)
        and id = (select charge_id from client_payments where id = again.id);
    else
      update client_payments set
        paid_at = null, receipt_id = null, amount = case when charge_id is null then list_price else amount end
      where id = again.id;
    end if;
  end loop;
end $$;

/* Writes off what a trainee owes, as one payment, if it is still what the coach was shown. What was paid of the charged
   months counts for the oldest, which is then paid. Nobody asks for the others any more. */
create or replace function reset_debt(p_client text, p_shown numeric) returns void
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  coach     text;
  owed      numeric;
  months    bigint[];
  money     numeric;
  write_off bigint;
  m         client_payments;
begin
  perform private.must_be_coach_of(p_client);
  select coalesce(nullif(coach_email, ''), caller_email()) into coach from clients where email = p_client for no key update;
  select coalesce(sum(case type when 'charge' then amount else -amount end), 0) into owed
  from client_debt_transactions where (client_email, coach_email, status) = (p_client, coach, 'approved');
  perform private.must_be_shown(owed, p_shown);
  if owed <= 0 then return; end if;

  months := array(
    select id from client_payments
    where (client_email, coach_email) = (p_client, coach) and not paid and charge_id is not null);
  perform private.pay_months(months, private.left_over(p_client, coach));
  money := private.left_over(p_client, coach);
  insert into client_debt_transactions
    (client_email, coach_email, type, origin, category, amount, note, created_by, for_months)
  values (p_client, coach, 'payment', 'write_off', 'איפוס יתרה', owed, 'איפוס חוב ע"י המאמן', private.coach_name(), '{}')
  returning id into write_off;
  update client_payments set written_off = write_off where id = any (months) and not paid;
  update client_debt_transactions set written_off = write_off
  where (client_email, coach_email, type) = (p_client, coach, 'charge') and written_off is null;
  select * into m from client_payments where id = any (months) and not paid order by period_start, id limit 1;
  if money > 0 and m.id is not null then
    update client_payments set amount = money where id = m.id returning * into m;
    perform private.pay_month(m, money);
  end if;
  -- The charges keep naming these months: if the coach deletes the write-off, they ask for them again.
  update client_payments set charge_id = null where id = any (months) and not paid;
end $$;
grant execute on function reset_debt(text, numeric) to signed_in;

/* Undoes a write-off that the coach has deleted. Its charges ask for their months again, but for those that were paid or
   charged since. */
create or replace function private.undo_write_off(w client_debt_transactions) returns void
language plpgsql as $$
declare
  all_months constant bigint[] := array(select id from client_payments where written_off = w.id);
  charge     client_debt_transactions;
  months     bigint[];                                 -- those that the charge asks for again
  newer      bigint[];                                 -- those that were paid or charged since
  places     int;                                      -- how many months of the charge were written off, and their price
  price      numeric;
begin
  -- What was paid of the written-off debt after all pays the charges now.
  delete from client_debt_transactions where client_email = w.client_email and origin = 'write_off' and written_off = w.id;
  for charge in
    select * from client_debt_transactions
    where client_email = w.client_email and written_off = w.id and for_months && all_months order by id desc
  loop
    select array_agg(id order by period_start, id) filter (where charge_id is null or charge_id = charge.id),
           array_agg(id) filter (where charge_id <> charge.id)
    into months, newer from client_payments where written_off = w.id and id = any (charge.for_months);
    select cardinality(charge.for_months) - count(*), charge.amount - coalesce(sum(amount), 0) into places, price
    from client_payments where charge_id = charge.id and written_off is distinct from w.id;
    if newer <> '{}' then
      update client_debt_transactions set
        amount = amount - round(price * cardinality(newer) / places, 2),
        for_months = nullif(array(select month from unnest(for_months) month where month <> all (newer)), '{}')
      where id = charge.id;
      delete from client_debt_transactions where id = charge.id and for_months is null and amount = 0;
    end if;
    perform private.unpay(array(select id from client_payments where id = any (months) and paid and receipt_id is null));
    perform private.divide(round(price * cardinality(months) / places, 2), months);
    update client_payments set charge_id = charge.id where id = any (months);
    update client_payments set written_off = null where id = any (months || newer);
  end loop;
  update client_debt_transactions set written_off = null where client_email = w.client_email and written_off = w.id;
  -- The charges of the other months were deleted.
  update client_payments set written_off = null, is_let_go = is_let_go or not paid where written_off = w.id;
  perform private.hide_months(array_agg(id), hidden_by) from client_payments
  where id = any (all_months) and hidden_by is not null and charge_id is not null group by hidden_by;
  perform private.settle(w.client_email, w.coach_email);
end $$;

/* Undoes a charge or payment that the coach has deleted. Months with a valid receipt stay paid. */
create or replace function private.undo() returns trigger
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  months bigint[] := array(select id from client_payments where charge_id = old.id order by period_start);
  -- What the charge was for besides months.
  others numeric  := old.amount - (select coalesce(sum(amount), 0) from client_payments where id = any (months));
  is_paid constant boolean := not exists (select from client_payments where id = any (months) and not paid);
begin
  if old.type = 'payment' then
    if old.origin = 'write_off' then perform private.undo_write_off(old);
    elsif exists (select from receipts where id = old.receipt_id and cancelled_at is null) then
      -- They are open once the receipt is cancelled.
      update client_payments set receipt_id = old.receipt_id
      where id = any (old.for_months) and client_email = old.client_email and receipt_id is null;
    else
      perform private.reopen(old.client_email, old.coach_email, old.for_months,
                             case when old.for_months = '{}' then 0 else old.amount end);
    end if;
    return null;
  end if;
  perform private.uncharge(months);
  months := private.end_wait(old.client_email, old.coach_email, months);
  if is_paid and others = 0 and months <> '{}' then
    raise exception 'החודש של החיוב הזה סומן כשולם. כדי למחוק את החיוב, בטל קודם את הסימון בלוח התשלומים.';
  end if;
  update client_payments set is_let_go = true where id = any (months) and not paid and old.origin = 'renewal';
  update client_payments set written_off = null where id = any (months) and paid;
  perform private.charge_paid_month(m) from client_payments m where id = any (months) and paid;
  -- If the coach has written the charge off, no credit is left of it.
  update client_debt_transactions set amount = greatest(amount - others, 0)
  where id = old.written_off and old.origin is distinct from 'write_off';
  perform private.settle(old.client_email, old.coach_email);
  return null;
end $$;

-- Not when a trainee is deleted with their account.
create or replace trigger trg_undo after delete on client_debt_transactions
  for each row when (current_user = 'signed_in' and old.status = 'approved') execute function private.undo();
