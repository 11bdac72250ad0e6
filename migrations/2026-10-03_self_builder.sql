-- Paying for AI work, and what a trainee without a coach saves for himself.

/* Is the caller a trainee who builds for himself? */
create or replace function private.is_freelancer() returns boolean
language sql stable as
$$ select exists (select from clients where email = caller_email() and client_type = 'freelancer') $$;

/* Charges a piece of AI work before it starts. Who is coach and trainee at once pays as a coach. */
create or replace function spend_tokens(p_amount int, p_label text, p_kind text default 'plan') returns json
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  me     constant text := private.must_be_signed_in();
  charge token_usage;
  after  int;
  spend  bigint;
begin
  if coalesce(p_amount, 0) <= 0 then raise exception 'סכום לא תקין'; end if;

  if exists (select from coaches where email = me) then
    charge := private.charge_coach(me, p_amount, p_kind, p_label);
    if charge.id is null then
      return private.insufficient((select balance from coach_tokens where coach_email = me));
    end if;
    return json_build_object('ok', true, 'balance', charge.balance_after, 'actor', 'coach', 'spend_id', charge.id);
  end if;

  if not private.is_freelancer() then raise exception 'אין ארנק לחשבון הזה'; end if;
  update clients set tokens_balance = tokens_balance - p_amount where email = me and tokens_balance >= p_amount
  returning tokens_balance into after;
  if not found then
    return private.insufficient((select tokens_balance from clients where email = me));
  end if;
  insert into client_token_spends (client_email, amount, kind, label) values (me, p_amount, p_kind, p_label)
  returning id into spend;
  return json_build_object('ok', true, 'balance', after, 'actor', 'freelancer', 'spend_id', spend);
end $$;

/* Gives back what a failed build cost: a charge of the caller's own, once, within 15 minutes. The two ledgers
   count their rows apart, so the wallet is chosen as in spend_tokens, never by the number. */
create or replace function refund_own_tokens(p_spend_id bigint) returns json
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  me       constant text := private.must_be_signed_in();
  refunded int;
  after    int;
begin
  if exists (select from coaches where email = me) then
    update token_usage set refunded_at = now()
    where id = p_spend_id and coach_email = me and amount > 0 and refunded_at is null
      and created_at > now() - interval '15 minutes'
      and kind not in ('subscription', 'admin_set', 'photo_plan') -- these are charged for what was delivered
    returning amount into refunded;
    update coach_tokens set balance = balance + refunded, updated_at = now()
    where coach_email = me and refunded is not null
    returning balance into after;
  else
    update client_token_spends set refunded_at = now()
    where id = p_spend_id and client_email = me and refunded_at is null
      and created_at > now() - interval '15 minutes'
    returning amount into refunded;
    update clients set tokens_balance = coalesce(tokens_balance, 0) + refunded
    where email = me and refunded is not null
    returning tokens_balance into after;
  end if;
  if refunded is null then return json_build_object('ok', false, 'reason', 'not_refundable'); end if;
  return json_build_object('ok', true, 'balance', after, 'refunded', refunded);
end $$;

/* A trainee who builds for himself saves his plan or menu. Everybody else's is written by his coach. */
create or replace function save_own_plan(p_kind text, p_plan jsonb) returns boolean
language plpgsql security definer set search_path = public, pg_temp as $$
declare
  me constant text := private.must_be_signed_in();
begin
  if p_kind is null or p_kind not in ('training', 'nutrition') then raise exception 'סוג לא מוכר'; end if;
  if jsonb_typeof(p_plan) is distinct from 'array' then raise exception 'תוכנית לא תקינה'; end if;
  if not private.is_freelancer() then raise exception 'הגישה אינה בתוקף'; end if;
  if p_kind = 'training' then
    insert into training_plans (client_email, plan, updated_at) values (me, p_plan, now())
    on conflict (client_email) do update set plan = excluded.plan, updated_at = excluded.updated_at;
  else
    insert into nutrition_plans (client_email, plan, updated_at) values (me, p_plan, now())
    on conflict (client_email) do update set plan = excluded.plan, updated_at = excluded.updated_at;
  end if;
  return true;
end $$;

/* His calories on training days, on rest days, and every day. Null, or nothing in it, clears them. */
create or replace function save_own_day_targets(p_targets jsonb) returns boolean
language plpgsql security definer set search_path = public, pg_temp as $$
begin
  perform private.must_be_signed_in();
  if not private.is_freelancer() then raise exception 'הגישה אינה בתוקף'; end if;
  p_targets := nullif(nullif(p_targets, 'null'), '{}');
  if jsonb_typeof(p_targets) <> 'object' or exists (
    select from jsonb_each(case jsonb_typeof(p_targets) when 'object' then p_targets end)
    where key not in ('training', 'rest', 'target') or jsonb_typeof(value) <> 'number'
      or case jsonb_typeof(value) when 'number' then value::numeric not between 0 and 20000 end
  ) then
    raise exception 'יעדים לא תקינים';
  end if;
  update nutrition_plans set day_targets = p_targets, updated_at = now() where client_email = caller_email();
  return true;
end $$;
grant execute on function spend_tokens(int, text, text), refund_own_tokens(bigint), save_own_plan(text, jsonb),
  save_own_day_targets(jsonb) to signed_in;
