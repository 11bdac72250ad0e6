-- Returns all money matters of one trainee in one request, for the trainee's card, and the balances of many for the list.
-- The caller gets only what they may read: a deputy gets the payment schedule and their own share.

/* Returns the split that the trainee's next receipt will carry, for the trainee's coach and deputies. */
create or replace function next_split(p_client text) returns bigint
language sql stable security definer set search_path = public, pg_temp as $$
  select s.id from clients c, private.split_on_receipts(c.email, c.coach_email) s
  where c.email = p_client and (c.coach_email = as_coach() or is_deputy_client(c.email) or is_admin())
$$;

/* Returns these splits for all trainees of the caller. */
create or replace function next_splits() returns setof coaching_splits
language sql stable security definer set search_path = public, pg_temp as $$
  select s.* from clients c, private.split_on_receipts(c.email, c.coach_email) s where c.coach_email = as_coach()
$$;

create or replace function client_money(
  p_client text,
  out payments client_payments[],                      -- the schedule, first updated to match the trainee's plan
  out splits coaching_splits[],
  out next_split bigint,                               -- the split for the next receipt
  out package client_packages,                         -- the newest
  out ledger client_debt_transactions[],               -- newest first
  out receipts receipts[]                              -- newest first
)
language sql set search_path = public, pg_temp as $$
  select build_payment_schedule(p_client);
  select
    array(select p from client_payments p where client_email = c.email order by seq, period_start),
    array(select s from coaching_splits s where client_email = c.email and senior_email = c.coach_email order by id),
    next_split(c.email),
    (select p from client_packages p
     where client_email = c.email and coach_email = c.coach_email order by created_at desc, id desc limit 1),
    array(select d from client_debt_transactions d
          where client_email = c.email and coach_email = c.coach_email order by txn_date desc, created_at desc, id desc),
    array(select r from receipts r
          where client_email = c.email and coach_email = c.coach_email order by receipt_date desc, id desc)
  from clients c where c.email = p_client
$$;
grant execute on function next_split(text), next_splits(), client_money(text) to signed_in;

/* Returns what each of these trainees owes the caller. The balance of a trainee who has paid in advance is negative.
   Trainees without charges or payments are left out. */
create or replace function client_debts(p_clients text[]) returns table (client_email text, balance numeric)
language sql stable set search_path = public, pg_temp as $$
  select client_email, sum(case type when 'charge' then amount else -amount end) from client_debt_transactions
  where coach_email = caller_email() and status = 'approved' and client_email = any (p_clients)
  group by client_email
$$;
grant execute on function client_debts(text[]) to signed_in;
