-- Expenses, after a look from outside.

-- ---------------------------------------------------------------- what approvers are told

-- What about an expense is outside the policy. Whoever approves relies on it, so whoever hands it in doesn't
-- say it. src/lib/expenses/expensePolicy.ts tells them the same while they type.
create function app.policy_violations(e public.ledgra_expenses) returns jsonb
language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_object('code', code, 'message', message, 'severity', 'warning') order by position), '[]')
  from (select coalesce((select lower(name) from public.ledgra_accounts where id = e.category_account_id), '') as category) c
  cross join lateral (values
    (1, 'receipt_required', e.amount > 25 and e.receipt_url is null, format(
      'Expenses above 25 need a receipt (this one is %s %s)', e.currency, to_char(e.amount, 'FM999999999999990.00'))),
    (2, 'meals_limit', e.amount > 150 and category like '%meal%', 'Meals above 150 need a word on who took part'),
    (3, 'travel_limit', e.amount > 2000 and category like '%travel%', 'Travel above 2,000 — flagged for manager approval'),
    (4, 'large_expense', e.amount > 5000, 'Expenses above 5,000 — flagged for finance approval')
  ) rules (position, code, applies, message)
  where applies
$$;

create function app.check_expense() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  -- Every list that shows it carries its whole text.
  if length(new.description) > 1000 and (tg_op = 'INSERT' or new.description is distinct from old.description) then
    raise exception 'The description has more than 1,000 characters. Put the details into the notes.' using errcode = '23514';
  elsif length(new.notes) > 20000 and (tg_op = 'INSERT' or new.notes is distinct from old.notes) then
    raise exception 'The notes have more than 20,000 characters.' using errcode = '23514';
  end if;
  new.policy_violations := app.policy_violations(new);
  return new;
end $$;
create trigger check_expense before insert or update of description, notes, policy_violations on public.ledgra_expenses
  for each row execute function app.check_expense();
update public.ledgra_expenses set policy_violations = '[]' where status in ('pending', 'rejected');

-- Whoever decides about expenses, or repays them, sees whose they are, also as a guest who sees nobody else of
-- the workspace.
create function app.my_spenders() returns uuid[] language sql stable security definer set search_path = '' as $$
  with companies as materialized (select app.my_finance_companies('purchases.view') || app.my_finance_companies('expenses.approve') as ids)
  select coalesce(array_agg(distinct id), '{}') from (
    select submitted_by as id from public.ledgra_expenses
    where company_id = any ((select ids from companies)::uuid[]) or id = any ((select app.my_documents_to_approve())::uuid[])
    union all select user_id from public.ledgra_mileage_trips where company_id = any ((select ids from companies)::uuid[])) people
$$;
create policy read_spenders on public.profiles for select to authenticated
  using (user_id = any ((select app.my_spenders())::uuid[]));

-- ---------------------------------------------------------------- what is agreed to

-- Where it counts and what paid for it are accounts of their kind. With any other, what the company owes its
-- people would no longer be the sum of their expenses.
create function app.check_expense_accounts() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if exists (
    select from public.ledgra_accounts where id = new.category_account_id
      and (account_type not in ('expense', 'asset') or sub_type in ('cash', 'bank', 'accounts_receivable')))
  then
    raise exception 'The category has to be an account for expenses.' using errcode = '23514';
  elsif new.payment_source <> 'personal_card' and exists (
    select from public.ledgra_accounts where id = new.payment_account_id
      and account_type <> 'asset' and sub_type is distinct from 'credit_card')
  then
    raise exception 'Choose the bank account, cash box or company card that paid for this.' using errcode = '23514';
  end if;
  return new;
end $$;
create trigger check_accounts before update of status on public.ledgra_expenses for each row
  when (new.status = 'approved' and old.status in ('pending', 'rejected')) execute function app.check_expense_accounts();

-- Whoever agreed to a client's dinner didn't agree to a holiday: their word is asked for again.
create function app.ask_approvers_anew() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.ledgra_approval_requests set decisions = '[]', current_level = 0
  where document_id = new.id and status = 'pending' and decisions <> '[]';
  return null;
end $$;
create trigger ask_approvers_anew after update of description on public.ledgra_expenses for each row
  when (new.status = 'pending' and new.submitted_by = auth.uid()
    and (new.description, new.date, new.category_account_id, new.project_id, new.receipt_url)
      is distinct from (old.description, old.date, old.category_account_id, old.project_id, old.receipt_url))
  execute function app.ask_approvers_anew();

-- As for pay runs: "infinity" is no day on which anyone is paid.
alter table public.ledgra_reimbursement_runs
  add constraint day_of_our_time check (payment_date between '1900-01-01' and '2999-12-31') not valid;

-- ---------------------------------------------------------------- trips

alter table public.ledgra_mileage_trips
  add constraint day_of_our_time check (trip_date between '1900-01-01' and '2999-12-31') not valid;

-- As before, and at a rate that applies on the day of the trip: whoever drove doesn't choose a better one.
create or replace function app.price_trip() returns trigger language plpgsql security definer set search_path = '' as $$
declare r public.ledgra_mileage_rates;
begin
  select * into r from public.ledgra_mileage_rates where id = new.rate_id and company_id = new.company_id;
  if r.id is null or not r.is_active or new.trip_date < r.effective_from or new.trip_date > r.effective_to then
    raise exception 'No active rate covers this date — add or extend a mileage rate' using errcode = '23514';
  elsif r.unit <> new.unit then
    raise exception 'Selected rate is per %, trip is in %', r.unit, new.unit using errcode = '23514';
  end if;
  new.rate_per_unit := r.rate_per_unit;
  new.amount := round(new.distance * r.rate_per_unit, app.booked_digits(r.currency));
  return new;
end $$;
drop trigger price_trip on public.ledgra_mileage_trips;
create trigger price_trip before insert or update of trip_date, distance, unit, rate_id on public.ledgra_mileage_trips
  for each row execute function app.price_trip();

-- ---------------------------------------------------------------- where people are paid already

-- The account to which payroll pays someone, so that nobody types it twice; null where it knows none. It shows
-- to whoever sees pay, and to the person themselves. Payroll knows people by their address, so theirs must be
-- proven: anyone can sign up with a colleague's where no mail is sent.
create function public.ledgra_payroll_account(p_company_id uuid, p_user_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare v_found jsonb[];
begin
  perform app.require_finance(p_company_id, null);
  if not p_company_id = any (app.my_finance_companies('payroll.view'))
    and not (p_user_id = auth.uid() and app.has_proven_address() and p_company_id = any (app.my_finance_companies('expenses.edit')))
  then
    return null;
  end if;
  select array_agg(jsonb_build_object('account_holder', e.name, 'iban', nullif(trim(e.bank_iban), ''),
    'account_number', nullif(trim(e.bank_account_number), ''), 'routing_number', nullif(trim(e.bank_routing_number), '')))
  into v_found
  from public.ledgra_employees e
  left join public.crewden_employees h on h.id = e.crewden_id
  join auth.users u on u.id = p_user_id and lower(trim(coalesce(h.email, e.email))) = lower(u.email)
  where e.company_id = p_company_id and coalesce(nullif(trim(e.bank_iban), ''), nullif(trim(e.bank_account_number), '')) is not null;
  -- Of two people with one address, nobody can tell whose it is.
  return case when cardinality(v_found) = 1 then v_found[1] end;
end $$;
select app.offer('public.ledgra_payroll_account(uuid, uuid)', 'authenticated');

-- ---------------------------------------------------------------- the bank is told once

-- Which payments a file has told the bank, so that the file of a later pass doesn't have them paid again.
alter table public.ledgra_reimbursement_run_lines add column exported_at timestamptz;
update public.ledgra_reimbursement_run_lines l set exported_at = r.exported_at
from public.ledgra_reimbursement_runs r where r.id = l.run_id and (l.reimbursed_at is null or l.reimbursed_at <= r.exported_at);

drop function public.ledgra_note_reimbursement_exported(uuid);
create function public.ledgra_note_reimbursement_exported(p_id uuid, p_line_ids uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
declare v_company constant uuid := (select company_id from public.ledgra_reimbursement_runs where id = p_id);
begin
  perform app.require_finance(v_company, 'purchases.post');
  update public.ledgra_reimbursement_runs set exported_at = now() where id = p_id;
  update public.ledgra_reimbursement_run_lines set exported_at = now() where run_id = p_id and id = any (p_line_ids);
  perform app.log_finance(v_company, 'reimbursement_run', p_id::text, 'reimbursement_run_exported', jsonb_build_object('at', now()));
end $$;
select app.offer('public.ledgra_note_reimbursement_exported(uuid, uuid[])', 'authenticated');
