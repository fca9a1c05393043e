-- A text of megabytes is sent with every list that shows its record, and so is an address or a list of tags.
do $$
declare
  v_table regclass;
  v_texts text;
begin
  for v_table in
    select ('public.ledgra_' || name)::regclass from unnest('{contacts,warehouses,accounts,classes,cost_centers,locations,tax_rates,
      journal_entries,journal_lines,expenses,mileage_trips,reimbursement_runs,payout_accounts,project_tasks,time_entries,timesheet_approvals,
      bank_accounts,bank_transactions,bank_rules,bank_statements,bank_statement_lines,cheques,employees,leave_records,approval_requests}'::text[]) name
  loop
    select string_agg(format('coalesce(length(%I%s), 0)', attname, case when atttypid <> 'text'::regtype then '::text' end), ' + ') into v_texts
    from pg_attribute where attrelid = v_table and attnum > 0 and not attisdropped and attgenerated = ''
      and atttypid in ('text'::regtype, 'text[]'::regtype, 'jsonb'::regtype);
    execute format('alter table %s drop constraint if exists modest_texts', v_table);
    execute format('alter table %s add constraint modest_texts check (%s <= 200000) not valid', v_table, v_texts);
  end loop;
end $$;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.approval_refusal(p_company_id uuid, p_type text, p_id uuid, p_amount numeric) returns text
language plpgsql security definer set search_path = '' as $$
declare
  v_status text;
begin
  if (app.approval_rule(p_company_id, p_type, p_amount)).id is null then return null; end if;
  select status into v_status from public.ledgra_approval_requests
  where document_id = p_id and document_type = p_type order by created_at desc limit 1;
  if v_status = 'approved' then return null; end if;
  if p_company_id = any (app.my_finance_companies('admin')) then
    perform app.log_finance(p_company_id, p_type, p_id::text, 'posted without approval',
      jsonb_build_object('approval', coalesce(v_status, 'not asked for')));
    return null;
  end if;
  return case v_status
    when 'pending' then 'Awaiting approver decision.'
    when 'rejected' then 'Approval was rejected. Edit and resubmit to try again.'
    when 'cancelled' then 'Approval was cancelled. Resubmit to continue.'
    else format('Submit this %s for approval first.', replace(p_type, '_', ' ')) end;
end $$;

create or replace function public.ledgra_ask_for_approval(p_kind text, p_id uuid) returns setof public.ledgra_approval_requests
language plpgsql security definer set search_path = '' as $$
declare
  d jsonb;
  v_company uuid;
  v_amount numeric;
  v_rule public.ledgra_approval_rules;
  v_approvers uuid[];
  v_request uuid;
begin
  if p_kind not in ('bill', 'purchase_order') then
    raise exception 'There are no approvals for "%".', p_kind using errcode = '22023';
  end if;
  v_company := (app.document_row(p_kind, p_id) ->> 'company_id')::uuid;
  perform app.require_finance(v_company, 'purchases.edit');
  d := app.take_document(p_kind, p_id);
  if d ->> 'status' <> 'draft' then
    raise exception 'Only drafts are put up for approval.' using errcode = 'PT409';
  end if;
  v_amount := app.approval_amount(v_company, d ->> 'currency', (d ->> 'exchange_rate')::numeric, (d ->> 'total')::numeric);
  v_rule := app.approval_rule(v_company, p_kind, v_amount);
  v_approvers := array_remove(v_rule.approver_ids, auth.uid());
  if v_rule.id is null then
    raise exception 'No approval required.' using errcode = 'PT409';
  elsif v_approvers = '{}' then
    raise exception 'You are the only approver of “%”, so someone else has to put this up.', v_rule.name using errcode = 'PT409';
  end if;
  v_approvers := array_remove(v_approvers, (d ->> 'created_by')::uuid);
  if v_approvers = '{}' then
    raise exception 'Whoever wrote this is the only approver of “%”. Ask an administrator to post it, or to add an approver.', v_rule.name
      using errcode = 'PT409';
  end if;
  select id into v_request from public.ledgra_approval_requests
  where document_id = p_id and document_type = p_kind and status in ('pending', 'approved');
  if v_request is null then
    insert into public.ledgra_approval_requests (company_id, rule_id, document_type, document_id, amount, approver_ids, mode)
    values (v_company, v_rule.id, p_kind, p_id, v_amount, v_approvers, v_rule.mode) returning id into v_request;
  end if;
  return query select * from public.ledgra_approval_requests where id = v_request;
end $$;

select app.offer('public.ledgra_ask_for_approval(text,uuid)', 'authenticated');

create or replace function app.put_up(p_company_id uuid, p_type text, p_id uuid, p_amount numeric, p_by uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  r constant public.ledgra_approval_rules := app.approval_rule(p_company_id, p_type, p_amount);
  v_approvers constant uuid[] := array_remove(r.approver_ids, p_by);
begin
  if r.id is null or v_approvers = '{}' or exists (
    select from public.ledgra_approval_requests where document_id = p_id and document_type = p_type and status in ('pending', 'approved'))
  then return; end if;
  insert into public.ledgra_approval_requests (company_id, rule_id, document_type, document_id, amount, approver_ids, mode, created_by)
  values (p_company_id, r.id, p_type, p_id, p_amount, v_approvers, r.mode, p_by);
end $$;

create or replace function app.agree(p_company_id uuid, p_capability text, p_type text, p_id uuid, p_by uuid, p_amount numeric) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  r public.ledgra_approval_requests;
  v_refusal text;
begin
  select * into r from public.ledgra_approval_requests where document_id = p_id and document_type = p_type and status = 'pending';
  if r.id is not null and app.may_decide(r) then
    perform public.ledgra_decide_approval(r.id, 'approved');
    return false;
  end if;
  perform app.require_decider(p_company_id, p_capability, p_type, p_id, p_by);
  v_refusal := app.approval_refusal(p_company_id, p_type, p_id, p_amount);
  if v_refusal is not null then raise exception '%', v_refusal using errcode = 'PT409', detail = 'approval'; end if;
  return true;
end $$;

create or replace function app.save_expense(p_company_id uuid, p_expense jsonb, p_submit boolean) returns public.ledgra_expenses
language plpgsql security definer set search_path = '' as $$
declare
  v_old public.ledgra_expenses;
  v public.ledgra_expenses;
  v_base constant text := (select base_currency from public.ledgra_companies where id = p_company_id);
begin
  perform app.lock_books(p_company_id);
  -- A new expense brings its id along, so that one whose answer got lost isn't handed in twice.
  if exists (select from public.ledgra_expenses where id = (p_expense ->> 'new_id')::uuid and submitted_by = auth.uid()) then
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
    'payment_account_id,contact_id,notes,is_billable,project_id,receipt_url,receipt_hash,payment_source,policy_violations}');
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
    v_old.submitted_by := auth.uid();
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
  -- Whoever decides opens it, so it leads to a file that was handed in here and nowhere else.
  elsif v.receipt_url is distinct from v_old.receipt_url and v.receipt_url
    !~ format('^receipts/%s/(%s|%s)/[^/]+$', p_company_id, v.submitted_by, auth.uid())
  then
    raise exception 'This file isn''t a receipt of this expense.' using errcode = '22023';
  end if;
  if p_submit and v_old.submitted_by is not distinct from auth.uid() then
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
    payment_source = excluded.payment_source, policy_violations = excluded.policy_violations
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
set check_function_bodies = on;
-- End of the functions.
