create or replace function app.reported_expenses(p_company_id uuid, p_from date default null, p_to date default null)
returns table (
  id uuid, date date, description text, status text, contact_id uuid, category_account_id uuid, submitted_by uuid,
  project_id uuid, entry_id uuid, amount numeric
) language sql stable security definer set search_path = '' as $$
  select e.id, date, description, status, contact_id, category_account_id, submitted_by, project_id, journal_entry_id,
    round(amount / coalesce(exchange_rate, 1), app.booked_digits(c.base_currency))
  from public.ledgra_expenses e join public.ledgra_companies c on c.id = e.company_id
  where e.company_id = p_company_id and (p_from is null or date >= p_from) and (p_to is null or date <= p_to)
$$;

-- Expenses that were agreed to in a period and taken back after it, and below 0 those of other days that were taken back in it.
-- The books tell, whatever became of the expense since.
create or replace function app.expenses_taken_back(p_company_id uuid, p_from date default null, p_to date default null)
returns table (contact_id uuid, project_id uuid, amount numeric, n int) language sql stable security definer set search_path = '' as $$
  select l.contact_id, x.project_id, case when is_back then -l.amount else l.amount end, case when is_back then 0 else 1 end
  from public.ledgra_journal_entries e
  join public.ledgra_journal_entries r on r.id = e.reversal_id
  join public.ledgra_companies c on c.id = e.company_id
  left join public.ledgra_expenses x on x.id = e.source_id
  cross join lateral (select e.date between coalesce(p_from, '-infinity') and coalesce(p_to, 'infinity') as is_booked,
    r.date between coalesce(p_from, '-infinity') and coalesce(p_to, 'infinity') as is_back) p
  cross join lateral (
    select min(contact_id::text)::uuid as contact_id, round(sum(credit) / coalesce(e.exchange_rate, 1), app.booked_digits(c.base_currency)) as amount
    from public.ledgra_journal_lines where journal_entry_id = e.id) l
  where e.company_id = p_company_id and e.source_type = 'expense' and is_booked <> is_back
$$;

-- People without a place in the books hand in expenses too, so these are an area by themselves: "view" and
-- "edit" are for one's own, "approve" for everyone's. Whoever has a right to purchases has it here as well.
create or replace function app.finance_areas() returns text[] language sql immutable set search_path = '' as $$
  select '{sales,purchases,expenses,banking,accounting,payroll,reports,settings}'::text[]
$$;

create or replace function app.finance_role_allows(p_role text, p_permissions jsonb, p_capability text) returns boolean
language sql immutable set search_path = '' as $$
  select case
    when p_role = 'ledgra_admin' then true
    when p_capability = 'admin' then false
    when p_permissions is not null then
      coalesce(p_permissions -> split_part(p_capability, '.', 1) ? split_part(p_capability, '.', 2), false)
      or split_part(p_capability, '.', 1) = 'expenses' and coalesce(p_permissions -> 'purchases' ? split_part(p_capability, '.', 2), false)
    when split_part(p_capability, '.', 1) = 'payroll' then false
    when split_part(p_capability, '.', 2) = 'view' then p_role is not null
    when split_part(p_capability, '.', 2) in ('edit', 'post') then
      p_role = 'ledgra_bookkeeper' and split_part(p_capability, '.', 1) <> 'settings'
    else false
  end
$$;

-- Refuses whoever may not decide here. Nobody agrees to what they asked for themselves, unless the company
-- has nobody else who could: a founder on their own is paid back too, and the log says how.
create or replace function app.require_decider(p_company_id uuid, p_capability text, p_type text, p_id uuid, variadic p_by uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, p_capability);
  perform app.refuse_own(p_company_id, p_capability, p_type, p_id, variadic p_by);
end $$;

create or replace function app.refuse_own(p_company_id uuid, p_capability text, p_type text, p_id uuid, variadic p_by uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not coalesce(auth.uid() = any (p_by), false) then return; end if;
  if app.others_may_approve(p_company_id, p_capability, variadic array_remove(p_by, null)) then
    raise exception 'Nobody approves their own %. Someone else who may approve has to decide.',
      case p_type when 'expense' then 'expenses' when 'pay_run' then 'pay runs' else 'reimbursement runs' end using errcode = '42501';
  end if;
  perform app.log_finance(p_company_id, p_type, p_id::text, 'approved by the only approver',
    p_area => case p_type when 'pay_run' then 'payroll' else 'accounting' end);
end $$;

-- What an expense comes to for the rules of approval: at the company's own rate where it has one, so that a
-- typed one doesn't carry an amount below a threshold.
create or replace function app.expense_worth(e public.ledgra_expenses) returns numeric language sql stable security definer set search_path = '' as $$
  select app.approval_amount(e.company_id, e.currency, coalesce(case when e.exchange_rate is not null then
    app.exchange_rate(e.company_id, e.currency, e.date) end, e.exchange_rate), e.amount)
$$;

create or replace function app.expense_for_change(p_id uuid) returns public.ledgra_expenses language plpgsql security definer set search_path = '' as $$
declare e public.ledgra_expenses;
begin
  select * into e from public.ledgra_expenses where id = p_id;
  if e.id is null then raise exception 'Expense not found' using errcode = 'PT404'; end if;
  perform app.lock_books(e.company_id);
  select * into e from public.ledgra_expenses where id = p_id for update;
  -- What somebody is still writing up is there for them alone.
  if e.id is null or e.submitted_at is null and e.status = 'pending' and e.submitted_by <> auth.uid() then
    raise exception 'Expense not found' using errcode = 'PT404';
  end if;
  return e;
end $$;

-- Saves an expense and, where asked to, hands it in. Of a stored one only what is given changes. p_for is who paid it.
create or replace function app.save_expense(p_company_id uuid, p_expense jsonb, p_submit boolean, p_for uuid default auth.uid()) returns public.ledgra_expenses
language plpgsql security definer set search_path = '' as $$
declare
  v_old public.ledgra_expenses;
  v public.ledgra_expenses;
  v_base constant text := (select base_currency from public.ledgra_companies where id = p_company_id);
begin
  perform app.lock_books(p_company_id);
  -- A new expense brings its id along, so that one whose answer got lost isn't handed in twice.
  if exists (select from public.ledgra_expenses where id = (p_expense ->> 'new_id')::uuid and submitted_by = p_for) then
    p_expense := p_expense || jsonb_build_object('id', p_expense -> 'new_id');
  end if;
  -- Approvals go by the id. Under that of a bill, a taxi's would stand for it.
  if exists (
    select from public.ledgra_bills where id = (p_expense ->> 'new_id')::uuid
    union all select from public.ledgra_purchase_orders where id = (p_expense ->> 'new_id')::uuid
    union all select from public.ledgra_reimbursement_runs where id = (p_expense ->> 'new_id')::uuid)
  then
    raise exception 'Expense not found' using errcode = 'PT404';
  end if;
  perform app.require_keys(p_expense, '{id,new_id,date,amount,tax_amount,currency,exchange_rate,description,category_account_id,'
    'payment_account_id,contact_id,notes,is_billable,project_id,receipt_url,receipt_hash,payment_source,policy_violations,claim_category}');
  if p_expense ->> 'id' is not null then
    v_old := app.expense_for_change((p_expense ->> 'id')::uuid);
    if v_old.company_id <> p_company_id then raise exception 'Expense not found' using errcode = 'PT404'; end if;
    if v_old.submitted_by is distinct from auth.uid() and not v_old.id = any (app.my_documents_to_approve())
      and not p_company_id = any (app.my_finance_companies('purchases.edit') || app.my_finance_companies('expenses.approve')) then
      raise exception 'You may only change your own expenses.' using errcode = '42501';
    elsif v_old.status not in ('pending', 'rejected') then
      raise exception 'This expense is %, so it stays as it is. Reject it to have it changed.', v_old.status using errcode = 'PT409';
    end if;
  else
    v_old.id := coalesce((p_expense ->> 'new_id')::uuid, gen_random_uuid());
    v_old.company_id := p_company_id;
    v_old.created_by := auth.uid();
    v_old.created_at := clock_timestamp();
    v_old.submitted_by := p_for;
    v_old.status := 'pending';
    v_old.tax_amount := 0;
    v_old.currency := v_base;
    v_old.is_billable := false;
    v_old.payment_source := 'personal_card';
    v_old.policy_violations := '[]';
  end if;
  v := jsonb_populate_record(v_old, p_expense);
  v.updated_at := now();
  v.description := trim(v.description);
  v.currency := upper(v.currency);
  v.amount := round(v.amount, app.booked_digits(v.currency));
  v.tax_amount := round(coalesce(v.tax_amount, 0), app.booked_digits(v.currency));
  if v.currency = v_base then v.exchange_rate := null; end if;
  if v.date is null or v.date not between '1900-01-01' and '2999-12-31' then
    raise exception 'Enter the date of the expense' using errcode = '23514';
  elsif not coalesce(v.amount > 0, false) then
    raise exception 'Amount must be greater than zero' using errcode = '23514';
  elsif coalesce(v.description, '') = '' then
    raise exception 'Description is required' using errcode = '23514';
  elsif v.tax_amount > v.amount then
    raise exception 'Tax amount cannot exceed total amount' using errcode = '23514';
  elsif (v.amount, v.currency, v.payment_source) is distinct from (v_old.amount, v_old.currency, v_old.payment_source) and app.is_paid_out(v.id) then
    raise exception 'This amount was paid out. Hand in a new expense for another one.' using errcode = 'PT409';
  -- Whoever decides opens it, so it leads to a file that was handed in here and nowhere else.
  elsif v.receipt_url is distinct from v_old.receipt_url and v.receipt_url
    !~ format('^receipts/%s/(%s|%s)/[^/]+$', p_company_id, v.submitted_by, auth.uid())
  then
    raise exception 'This file isn''t a receipt of this expense.' using errcode = '22023';
  end if;
  if p_submit and v_old.submitted_by is not distinct from p_for then
    v.status := 'pending';
    v.rejected_reason := null;
    v.submitted_at := case when v_old.status = 'pending' then coalesce(v_old.submitted_at, now()) else now() end;
  end if;

  insert into public.ledgra_expenses select v.* on conflict (id) do update set
    date = excluded.date, amount = excluded.amount, tax_amount = excluded.tax_amount, currency = excluded.currency,
    exchange_rate = excluded.exchange_rate, description = excluded.description, category_account_id = excluded.category_account_id,
    payment_account_id = excluded.payment_account_id, contact_id = excluded.contact_id, notes = excluded.notes,
    is_billable = excluded.is_billable, project_id = excluded.project_id, status = excluded.status, submitted_at = excluded.submitted_at,
    rejected_reason = excluded.rejected_reason, receipt_url = excluded.receipt_url, receipt_hash = excluded.receipt_hash,
    payment_source = excluded.payment_source, policy_violations = excluded.policy_violations, claim_category = excluded.claim_category
    -- Someone else's expense isn't written over by a new one that claims its id.
    where p_expense ->> 'id' is not null
  returning * into v;
  if v.id is null then raise exception 'Expense not found' using errcode = 'PT404'; end if;

  -- What was agreed to is this amount, of this kind.
  if (v.amount, v.currency, v.exchange_rate, v.payment_source) is distinct from
    (v_old.amount, v_old.currency, v_old.exchange_rate, v_old.payment_source) or v.status <> v_old.status
  then
    perform app.end_requests(v.id);
  end if;
  if v.status = 'pending' and v.submitted_at is not null then
    perform app.put_up(p_company_id, 'expense', v.id, app.expense_worth(v), v.submitted_by);
    -- Where a rule names someone, the request tells of itself.
    if (v_old.status <> 'pending' or v_old.submitted_at is null)
      and not exists (select from public.ledgra_approval_requests where document_id = v.id and status = 'pending')
    then
      perform app.tell_finance(p_company_id, 'approval.requested', jsonb_build_object('id', v.id, 'document_id', v.id, 'place', 'expenses',
        'text', format('An expense waits for an approval: %s, %s.', v.description, app.money_text(p_company_id, v.amount, v.currency))));
    end if;
  end if;
  return v;
end $$;

create or replace function public.ledgra_save_expense(p_company_id uuid, p_expense jsonb, p_submit boolean default true)
returns public.ledgra_expenses language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, case when p_expense ->> 'id' is null then 'expenses.edit' end);
  return app.save_expense(p_company_id, p_expense, p_submit);
end $$;
select app.offer('public.ledgra_save_expense(uuid,jsonb,boolean)', 'authenticated');

-- Earlier expenses that look like this one, among those that the caller sees.
create or replace function public.ledgra_similar_expenses(p_company_id uuid, p_expense jsonb) returns setof public.ledgra_expenses
language sql stable set search_path = '' as $$
  select * from public.ledgra_expenses
  where company_id = p_company_id and status <> 'rejected' and date = (p_expense ->> 'date')::date
    and id is distinct from (p_expense ->> 'id')::uuid
    and (receipt_hash = p_expense ->> 'receipt_hash' or amount = (p_expense ->> 'amount')::numeric and currency = p_expense ->> 'currency'
      and lower(trim(description)) = lower(trim(p_expense ->> 'description')))
  order by created_at desc, id limit 20
$$;
select app.offer('public.ledgra_similar_expenses(uuid,jsonb)', 'authenticated');

-- What the caller's expenses come to, or everyone's for whoever sees them.
create or replace function public.ledgra_expense_stats(p_company_id uuid, p_month date)
returns table (status text, currency text, is_flagged boolean, is_this_month boolean, count bigint, amount numeric)
language sql stable set search_path = '' as $$
  select case when status = 'pending' and submitted_at is null and submitted_by is not null then 'draft' else status end,
    currency, policy_violations <> '[]', date >= p_month and date < p_month + interval '1 month', count(*), sum(amount)
  from public.ledgra_expenses where company_id = p_company_id group by 1, 2, 3, 4
$$;
select app.offer('public.ledgra_expense_stats(uuid,date)', 'authenticated');

-- Whether its money has left, also where the expense was turned down after that.
create or replace function app.is_paid_out(p_expense_id uuid) returns boolean language sql stable security definer set search_path = '' as $$
  select exists (select from public.ledgra_reimbursement_run_lines where expense_id = p_expense_id and is_held and reimbursed_at is not null)
$$;

-- Posts an expense that was agreed to: what it cost and the tax in it, against the account it was paid from or
-- what the company now owes the person.
create or replace function app.approve_expense(p_id uuid) returns public.ledgra_expenses language plpgsql security definer set search_path = '' as $$
declare
  e public.ledgra_expenses := app.expense_for_change(p_id);
  v_base constant text := (select base_currency from public.ledgra_companies where id = e.company_id);
  v_is_owed constant boolean := e.payment_source = 'personal_card';
  v_account uuid;
begin
  if e.status = 'approved' then
    raise exception 'Already approved' using errcode = 'PT409';
  elsif e.status = 'reimbursed' then
    raise exception 'Already reimbursed' using errcode = 'PT409';
  elsif e.status = 'pending' and e.submitted_at is null and e.submitted_by is not null then
    raise exception 'This expense isn''t handed in yet.' using errcode = 'PT409';
  elsif e.category_account_id is null then
    raise exception 'Set a category before approving' using errcode = '23514';
  elsif e.tax_amount > 0 and app.posting_account(e.company_id, 'input_tax') is null then
    raise exception 'Input VAT account (code 1410) is required when tax > 0' using errcode = '23514';
  end if;
  if v_is_owed then
    v_account := app.posting_account(e.company_id, 'employee_reimbursements');
    if v_account is null then
      raise exception 'Add account code 2300 — Employee Reimbursements Payable to your chart of accounts before approving personal-card expenses'
        using errcode = '23514';
    end if;
  elsif e.payment_account_id is null then
    raise exception 'Payment account is required for company-card and cash expenses' using errcode = '23514';
  else
    v_account := app.money_account(e.company_id, jsonb_build_object('account_id', e.payment_account_id));
  end if;
  if e.currency <> v_base then
    e.exchange_rate := coalesce(e.exchange_rate, app.exchange_rate(e.company_id, e.currency, e.date));
    if e.exchange_rate is null then
      raise exception 'Enter the exchange rate of % on %.', e.currency, e.date using errcode = '23514';
    end if;
  end if;

  e.journal_entry_id := app.post_parts(e.company_id, jsonb_build_object('date', e.date, 'description', 'Expense approval: ' || e.description,
      'reference', 'EXP-' || left(e.id::text, 8), 'source_type', 'expense', 'source_id', e.id, 'currency', e.currency,
      'exchange_rate', e.exchange_rate, 'contact_id', e.contact_id),
    app.part('expense', 'cost', e.amount - e.tax_amount, jsonb_build_object('account_id', e.category_account_id,
        'project_id', e.project_id, 'description', e.description))
      || app.part('expense', 'tax', e.tax_amount, jsonb_build_object('description', 'Input VAT — ' || e.description))
      || app.part('expense', case when v_is_owed then 'owed' else 'money' end, e.amount,
        jsonb_build_object('account_id', v_account, 'description', e.description)));
  update public.ledgra_expenses set status = case when app.is_paid_out(p_id) then 'reimbursed' else 'approved' end, approved_by = auth.uid(), approved_at = now(), rejected_reason = null,
    exchange_rate = e.exchange_rate, journal_entry_id = e.journal_entry_id
  where id = p_id returning * into e;
  return e;
end $$;

-- Turns an expense down. What it had posted is taken back. A payment that went out with others stays, so that whoever got it
-- owes it.
create or replace function app.reject_expense(p_id uuid, p_reason text, p_date date default null) returns public.ledgra_expenses language plpgsql security definer set search_path = '' as $$
declare
  e public.ledgra_expenses := app.expense_for_change(p_id);
  v_run text;
begin
  if e.status in ('approved', 'reimbursed') then
    select r.run_number into v_run from public.ledgra_reimbursement_run_lines l join public.ledgra_reimbursement_runs r on r.id = l.run_id
    where l.expense_id = p_id and l.is_held and l.reimbursed_at is null and r.status in ('approved', 'partially_failed');
    if v_run is not null then
      raise exception 'This expense is about to be paid with run %. Take it out of the run first.', v_run using errcode = 'PT409';
    end if;
    if e.journal_entry_id is not null then perform app.take_entry_back(e.journal_entry_id, p_reason, p_date); end if;
  end if;
  update public.ledgra_expenses set status = 'rejected', rejected_reason = p_reason, journal_entry_id = null, approved_by = null, approved_at = null
  where id = p_id returning * into e;
  return e;
end $$;

create or replace function public.ledgra_reject_expense(p_id uuid, p_reason text, p_date date default null) returns public.ledgra_expenses
language plpgsql security definer set search_path = '' as $$
declare
  v_reason constant text := trim(p_reason);
  e public.ledgra_expenses;
  r public.ledgra_approval_requests;
begin
  select * into e from public.ledgra_expenses where id = p_id;
  perform app.require_finance(e.company_id, null);
  if coalesce(v_reason, '') = '' then
    raise exception 'Provide a rejection reason' using errcode = '23514';
  end if;
  e := app.expense_for_change(p_id);
  select * into r from public.ledgra_approval_requests where document_id = p_id and status = 'pending';
  if r.id is not null and app.may_decide(r) then
    perform public.ledgra_decide_approval(r.id, 'rejected', v_reason);
    select * into e from public.ledgra_expenses where id = p_id;
    return e;
  end if;
  perform app.require_decider(e.company_id, 'expenses.approve', 'expense', p_id, e.submitted_by);
  perform app.end_requests(p_id);
  return app.reject_expense(p_id, v_reason, p_date);
end $$;
select app.offer('public.ledgra_reject_expense(uuid,text,date)', 'authenticated');

create or replace function public.ledgra_delete_expense(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare e public.ledgra_expenses;
begin
  select * into e from public.ledgra_expenses where id = p_id;
  perform app.require_finance(e.company_id, null);
  -- What a colleague handed in is decided about. Whoever can't reject it can't have it vanish with its receipt either.
  if e.submitted_by is distinct from auth.uid() then
    perform app.require_finance(e.company_id, case when e.submitted_by is null then 'purchases.edit' else 'expenses.approve' end);
  end if;
  e := app.expense_for_change(p_id);
  if e.status in ('approved', 'reimbursed') then
    raise exception '% expenses cannot be deleted — reject and create an adjustment instead', initcap(e.status) using errcode = 'PT409';
  elsif app.is_paid_out(p_id) then
    raise exception 'This expense was paid out, so it stays.' using errcode = 'PT409';
  end if;
  -- Its trip can be expensed again, and runs that were called off, or not yet agreed to, forget it.
  update public.ledgra_mileage_trips set expense_id = null, status = 'logged' where expense_id = p_id;
  perform app.drop_run_line(id) from public.ledgra_reimbursement_run_lines where expense_id = p_id;
  perform app.end_requests(p_id);
  delete from public.ledgra_expenses where id = p_id;
end $$;
select app.offer('public.ledgra_delete_expense(uuid)', 'authenticated');

-- Makes the expense of a trip, at what its rate is today.
create or replace function public.ledgra_expense_trip(p_trip_id uuid, p_expense jsonb) returns public.ledgra_expenses
language plpgsql security definer set search_path = '' as $$
declare
  t public.ledgra_mileage_trips;
  r public.ledgra_mileage_rates;
  e public.ledgra_expenses;
begin
  select * into t from public.ledgra_mileage_trips where id = p_trip_id;
  perform app.require_finance(t.company_id, 'expenses.edit');
  perform app.lock_books(t.company_id);
  select * into t from public.ledgra_mileage_trips where id = p_trip_id for update;
  if t.user_id is distinct from auth.uid() then
    raise exception 'Whoever drove hands in the expense.' using errcode = '42501';
  elsif t.expense_id is not null then
    raise exception 'Already converted' using errcode = 'PT409';
  end if;
  select * into r from public.ledgra_mileage_rates where id = t.rate_id;
  if r.id is null then
    raise exception 'Original rate has been removed — re-log the trip' using errcode = 'PT409';
  end if;
  e := app.save_expense(t.company_id, p_expense - 'id' || jsonb_build_object('date', t.trip_date, 'currency', r.currency,
    'amount', t.distance * r.rate_per_unit, 'tax_amount', 0, 'payment_source', 'personal_card', 'project_id', t.project_id), true);
  update public.ledgra_mileage_trips set expense_id = e.id, status = 'expensed' where id = p_trip_id;
  return e;
end $$;
select app.offer('public.ledgra_expense_trip(uuid,jsonb)', 'authenticated');

-- Why an expense can't be paid back in a currency, or null. src/lib/expenses/reimbursements.ts says the same on screen.
create or replace function app.reimbursement_refusal(e public.ledgra_expenses, p_currency text) returns text language sql immutable set search_path = '' as $$
  select case
    when e.status = 'reimbursed' then 'Already reimbursed'
    when e.status <> 'approved' then 'Only approved expenses can be reimbursed'
    when e.payment_source <> 'personal_card' then 'Only personal-card expenses are reimbursable'
    when e.submitted_by is null then 'Missing submitter — cannot route reimbursement'
    when e.amount <= 0 then 'Amount must be greater than zero'
    when e.currency <> p_currency then format('Expense currency %s doesn''t match run currency %s', e.currency, p_currency)
    -- As it may have come from elsewhere: nothing in the books says that it is owed.
    when e.journal_entry_id is null then 'Not posted to the ledger — reject it and approve it again'
  end
$$;

-- A receipt lies in the folder of whoever handed it in: receipts/<company>/<person>/<file>. They see it, and so
-- does whoever sees the expense. Once that is approved, the picture is what it is proved by and stays as it is.
create or replace function app.may_use_receipts(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path
    cross join lateral (select string_to_array(path, '/') as parts, substr(path, length(split_part(path, '/', 1)) + length('/fiscora/') + 1) as key) p
    where not exists (
      select from public.ledgra_companies c
      where c.id::text = parts[4] and c.workspace_id::text = parts[1] and case
        when p_write then parts[5] = auth.uid()::text and c.id = any (app.my_finance_companies('expenses.edit') || app.my_claim_companies()) and not exists (
          select from public.ledgra_expenses e where e.receipt_url = key and e.status in ('approved', 'reimbursed'))
        else parts[5] = auth.uid()::text and c.id = any (app.my_finance_companies('expenses.view') || app.my_claim_companies())
          or exists (select from public.ledgra_expenses e where e.receipt_url = key and e.submitted_by = auth.uid() and c.id = any (app.my_claim_companies()))
          or c.id = any (app.my_finance_companies('purchases.view')) or c.id = any (app.my_finance_companies('expenses.approve'))
          or exists (select from public.ledgra_expenses e where e.receipt_url = key and e.id = any (app.my_documents_to_approve())) end))
$$;

-- Ties an expense to a project, or to none. What its entry in the ledger says stays as it was posted.
create or replace function public.ledgra_link_expense(p_expense_id uuid, p_project_id uuid default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v_company uuid;
begin
  select company_id into v_company from public.ledgra_expenses where id = p_expense_id for update;
  perform app.require_finance(v_company, 'purchases.edit');
  perform app.expense_for_change(p_expense_id);
  if p_project_id is not null and not exists (select from public.ledgra_projects where id = p_project_id and company_id = v_company) then
    raise exception 'This project no longer exists.' using errcode = 'PT404';
  end if;
  update public.ledgra_expenses set project_id = p_project_id where id = p_expense_id;
end $$;
select app.offer('public.ledgra_link_expense(uuid,uuid)', 'authenticated');

-- What about an expense is outside the policy. Whoever approves relies on it, so whoever hands it in doesn't
-- say it. src/lib/expenses/expensePolicy.ts tells them the same while they type.
create or replace function app.policy_violations(e public.ledgra_expenses) returns jsonb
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

create or replace function app.check_expense() returns trigger language plpgsql security definer set search_path = '' as $$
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

-- Where it counts and what paid for it are accounts of their kind. With any other, what the company owes its
-- people would no longer be the sum of their expenses.
create or replace function app.check_expense_accounts() returns trigger language plpgsql security definer set search_path = '' as $$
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

-- Whoever agreed to a client's dinner didn't agree to a holiday: their word is asked for again.
create or replace function app.ask_approvers_anew() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.ledgra_approval_requests set decisions = '[]', current_level = 0
  where document_id = new.id and status = 'pending' and decisions <> '[]';
  return null;
end $$;

-- A trip is priced to the cent at the rate that was chosen for it, which has to apply on its day: whoever drove
-- doesn't choose a better one. src/lib/expenses/mileage.ts does the same on screen.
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

-- The caller agrees to an expense as they have seen it. One with further approvers stays pending until the last
-- of them does.
create or replace function public.ledgra_approve_expense(p_id uuid, p_seen jsonb default '{}') returns public.ledgra_expenses
language plpgsql security definer set search_path = '' as $$
declare e public.ledgra_expenses;
begin
  select * into e from public.ledgra_expenses where id = p_id;
  perform app.require_finance(e.company_id, null);
  e := app.expense_for_change(p_id);
  -- Others who may open the company learn nothing about it here.
  if not to_jsonb(e) @> p_seen and (e.company_id = any (app.my_finance_companies('expenses.approve')) or e.id = any (app.my_documents_to_approve()))
  then
    raise exception 'Someone has changed this expense since you opened it. Look at it again.' using errcode = 'PT409';
  end if;
  if e.status not in ('approved', 'reimbursed') and not app.agree(e.company_id, 'expenses.approve', 'expense', p_id, e.submitted_by,
    app.expense_worth(e))
  then
    select * into e from public.ledgra_expenses where id = p_id;
    return e;
  end if;
  perform app.require_finance(e.company_id, 'expenses.approve');
  e := app.approve_expense(p_id);
  update public.ledgra_approval_requests set status = 'cancelled', completed_at = now() where document_id = p_id and status = 'pending';
  return e;
end $$;
select app.offer('public.ledgra_approve_expense(uuid,jsonb)', 'authenticated');

create or replace function app.my_spenders() returns uuid[] language sql stable security definer set search_path = '' as $$
  with recursive companies as materialized (
    select distinct unnest(app.my_finance_companies('purchases.view') || app.my_finance_companies('expenses.approve')) as id
  ), spenders as (
    select c.id as company_id, (select submitted_by from public.ledgra_expenses
      where company_id = c.id and submitted_by is not null order by submitted_by limit 1) as id
    from companies c
    union all
    select s.company_id, (select submitted_by from public.ledgra_expenses
      where company_id = s.company_id and submitted_by > s.id order by submitted_by limit 1)
    from spenders s where s.id is not null
  ), drivers as (
    select c.id as company_id, (select user_id from public.ledgra_mileage_trips
      where company_id = c.id and user_id is not null order by user_id limit 1) as id
    from companies c
    union all
    select d.company_id, (select user_id from public.ledgra_mileage_trips
      where company_id = d.company_id and user_id > d.id order by user_id limit 1)
    from drivers d where d.id is not null
  )
  select coalesce(array_agg(distinct id), '{}') from (
    select id from spenders union all select id from drivers
    union all select submitted_by from public.ledgra_expenses where id = any ((select app.my_documents_to_approve())::uuid[])) people
  where id is not null
$$;

create or replace function app.expense_document_of(p_entry_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select 'an approved expense' from public.ledgra_expenses where journal_entry_id = p_entry_id
  union all select 'reimbursement run ' || r.run_number
  from public.ledgra_journal_entries e join public.ledgra_reimbursement_runs r on r.id = e.source_id
  where e.id = p_entry_id and e.source_type = 'reimbursement_run' and r.status <> 'cancelled'
  limit 1
$$;

-- The companies that owe the caller what they paid, since they work there, or did. The books stay closed to them.
create or replace function app.my_claim_companies() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.ledgra_companies
  where workspace_id in (select workspace_id from public.crewden_employees where id = any ((select app.my_paper_people())::uuid[]))
    or workspace_id = any (app.my_hr_workspaces())
$$;
