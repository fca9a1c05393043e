-- Finance: papers, tax rates and expenses keep what held when they were written.

-- Both parties' particulars, as a paper said them when it left the house. Its id is that of the document or the payment.
create table public.ledgra_paper_parties (
  id uuid primary key,
  company_id uuid not null references public.ledgra_companies (id) on delete cascade,
  company jsonb not null,
  contact jsonb
);
create index on public.ledgra_paper_parties (company_id);
select app.lock_table('public.ledgra_paper_parties');

-- One expense of a run that was paid can be turned down, and agreed to after all.
drop trigger guard_status on public.ledgra_expenses;
select app.allow_steps('public.ledgra_expenses', '{"pending": ["approved", "rejected", "reimbursed"],
  "rejected": ["pending", "approved", "reimbursed"], "approved": ["pending", "rejected", "reimbursed"], "reimbursed": ["approved", "rejected"]}');

-- A correction of what somebody was paid, in the next pay run.
alter table public.crewden_payroll_adjustments add column corrects_line_id uuid references public.ledgra_pay_run_lines (id) on delete set null;
create index on public.crewden_payroll_adjustments (corrects_line_id) where corrects_line_id is not null;

drop trigger guard_unpaid on public.ledgra_leave_records;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.guard_unpaid_leave();

create or replace function app.guard_leave() returns trigger language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_leave_records;
begin
  if auth.uid() is not null and not new.company_id = any (app.my_finance_companies('payroll.edit')) then return new; end if;
  select * into v from public.ledgra_leave_records
  where company_id = new.company_id and employee_id = new.employee_id and id <> new.id
    and start_date <= new.end_date and end_date >= new.start_date
    -- Two halves of one day may each be a leave.
    and not (start_date = end_date and new.start_date = new.end_date and days + new.days <= 1)
  order by start_date limit 1;
  if v.id is not null then
    raise exception '% from % to % is recorded already. Whoever fell ill meanwhile takes their holiday another time: change its days first.',
      coalesce((select name from public.ledgra_leave_types where id = v.leave_type_id), 'Leave'), v.start_date, v.end_date using errcode = '23514';
  end if;
  return new;
end $$;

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

create or replace function app.is_paid_out(p_expense_id uuid) returns boolean language sql stable security definer set search_path = '' as $$
  select exists (select from public.ledgra_reimbursement_run_lines where expense_id = p_expense_id and is_held and reimbursed_at is not null)
$$;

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

create or replace function public.ledgra_delete_expense(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare e public.ledgra_expenses;
begin
  select * into e from public.ledgra_expenses where id = p_id;
  perform app.require_finance(e.company_id, null);
  if e.submitted_by is distinct from auth.uid() then perform app.require_finance(e.company_id, 'purchases.edit'); end if;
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

create or replace function app.parties_of(p_company_id uuid, p_contact_id uuid, out company jsonb, out contact jsonb)
language sql stable security definer set search_path = '' as $$
  select (
    select jsonb_build_object('name', name, 'legal_name', legal_name, 'tax_id', tax_id, 'tax_registration_number', tax_registration_number,
      'trn', trn, 'address', address, 'return_address', settings #> '{document_templates,shared,return_address}')
    from public.ledgra_companies where id = p_company_id
  ), (
    select jsonb_build_object('name', name, 'display_name', display_name, 'email', email, 'tax_id', tax_id,
      'billing_address', billing_address, 'shipping_address', shipping_address)
    from public.ledgra_contacts where id = p_contact_id)
$$;

create or replace function app.keep_parties() returns trigger language plpgsql security definer set search_path = '' as $$
declare d constant jsonb := to_jsonb(new);
begin
  insert into public.ledgra_paper_parties (id, company_id, company, contact)
  select new.id, new.company_id, p.company, p.contact
  from app.parties_of(new.company_id, coalesce((d ->> 'contact_id')::uuid,
    (select contact_id from public.ledgra_purchase_orders where id = (d ->> 'po_id')::uuid),
    (select contact_id from public.ledgra_invoices where id = (d ->> 'invoice_id')::uuid))) p
  on conflict (id) do update set company = excluded.company, contact = excluded.contact;
  return null;
end $$;

create or replace function public.ledgra_paper(p_kind text, p_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  k app.document_kinds;
  v_document jsonb;
  v_lines jsonb;
  v_invoice public.ledgra_invoices;
  v_parties public.ledgra_paper_parties;
  v_company uuid;
begin
  if p_kind = 'receipt' then
    select to_jsonb(p) || jsonb_build_object('currency', i.currency, 'contact_id', i.contact_id, 'receipt_number', 'RCT-' || upper(left(p.id::text, 8)))
    into v_document
    from public.ledgra_invoice_payments p join public.ledgra_invoices i on i.id = p.invoice_id where p.id = p_id;
    k.area := 'sales';
  else
    select * into k from app.document_kinds where kind = p_kind;
    if k.kind is null then raise exception 'There are no documents called "%".', p_kind using errcode = '22023'; end if;
    v_document := app.document_row(p_kind, p_id);
  end if;
  v_company := v_document ->> 'company_id';
  -- The backend itself writes papers for people outside.
  if auth.uid() is not null then perform app.require_finance(v_company, k.area || '.view'); end if;
  if v_document is null then return null; end if;
  if k.lines_table is not null then
    execute format('select jsonb_agg(l order by position) from public.%I l where %I = $1', k.lines_table, k.parent_column) into v_lines using p_id;
  end if;
  if p_kind = 'goods_receipt' then
    select v_document || jsonb_build_object('contact_id', o.contact_id, 'currency', o.currency, 'po_number', o.po_number, 'warehouse_name', w.name)
    into v_document
    from public.ledgra_purchase_orders o left join public.ledgra_warehouses w on w.id = (v_document ->> 'warehouse_id')::uuid
    where o.id = (v_document ->> 'po_id')::uuid;
    -- Without a cost of their own, goods came at the order's price.
    select jsonb_agg(to_jsonb(l) || jsonb_build_object('unit_cost', coalesce(l.unit_cost, p.amount / p.quantity),
      'description', coalesce(nullif(trim(l.description), ''), p.description, i.name)) order by l.position) into v_lines
    from public.ledgra_goods_receipt_lines l left join public.ledgra_purchase_order_lines p on p.id = l.po_line_id
    left join public.ledgra_items i on i.id = l.item_id where l.grn_id = p_id;
  end if;
  -- What an import noted on an older document is for the house.
  if v_document ->> 'paid_before' is not null then v_document := v_document - 'notes'; end if;
  select * into v_invoice from public.ledgra_invoices where id = (v_document ->> 'invoice_id')::uuid;
  if v_document ->> 'status' is distinct from 'draft' then
    select * into v_parties from public.ledgra_paper_parties where id = p_id;
  end if;
  return jsonb_build_object(
    'document', v_document,
    'lines', coalesce(v_lines, '[]'),
    'company', (select to_jsonb(c) || coalesce(v_parties.company, '{}') from public.ledgra_companies c where id = v_company),
    'contact', (select to_jsonb(c) || coalesce(v_parties.contact, '{}') from public.ledgra_contacts c where id = (v_document ->> 'contact_id')::uuid),
    'template', (select template_data from public.ledgra_invoice_templates where id = (v_document ->> 'template_id')::uuid),
    'order_number', (select order_number from public.ledgra_sales_orders where id = (v_document ->> 'sales_order_id')::uuid),
    'invoice', case when v_invoice.id is not null then jsonb_build_object('invoice_number', v_invoice.invoice_number,
      'total', v_invoice.total, 'amount_due', v_invoice.amount_due) end,
    'account_name', (select name from public.ledgra_accounts where id = (v_document ->> 'account_id')::uuid));
end $$;

select app.offer('public.ledgra_paper(text,uuid)', 'authenticated');

create or replace function app.take_corrections_back(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_corrections constant uuid[] := array(
    select a.id from public.crewden_payroll_adjustments a join public.ledgra_pay_run_lines l on l.id = a.corrects_line_id where l.pay_run_id = p_id);
  v_run text;
begin
  select r.run_number into v_run from public.ledgra_pay_run_lines l join public.ledgra_pay_runs r on r.id = l.pay_run_id
  where l.adjustment_ids && v_corrections and r.status <> 'draft' order by r.created_at desc limit 1;
  if v_run is not null then
    raise exception 'Pay run % settles what has changed since. Take that back first.', v_run using errcode = 'PT409';
  end if;
  delete from public.crewden_payroll_adjustments where id = any (v_corrections);
end $$;

create or replace function app.move_pay_run(p_id uuid, p_status text, p_details jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_pay_runs := app.take_pay_run(p_id, null);
  v_is_back constant boolean := v.status = 'paid' or p_status = 'draft';
  v_base constant text := (select base_currency from public.ledgra_companies where id = v.company_id);
  v_negative text;
  -- The company may have chosen another account for net pay since it was approved.
  v_owed_in constant uuid := (select account_id from public.ledgra_journal_lines
    where journal_entry_id = v.journal_entry_id and description = 'Net pay' limit 1);
  v_entry jsonb := jsonb_build_object('reference', v.run_number, 'source_type', 'pay_run', 'source_id', v.id, 'currency', v.currency);
begin
  perform app.require_keys(p_details, '{from,net_total,bank_account_id,date,exchange_rate,reason}');
  if v.status = p_status then
    raise exception 'Pay run % is % already.', v.run_number, v.status using errcode = 'PT409';
  elsif p_details ->> 'from' <> v.status or (p_details ->> 'net_total')::numeric <> v.net_total then
    raise exception 'Someone has changed this pay run since you opened it. Look at it again.' using errcode = 'PT409';
  end if;

  if v_is_back then
    if v.status = 'paid' then
      -- Whoever takes a payment back must be able to make one.
      perform app.require_finance(v.company_id, 'payroll.post');
      update public.ledgra_pay_runs set status = p_status, payment_entry_id = null, bank_account_id = null, paid_on = null, paid_at = null, paid_by = null
      where id = p_id;
      if v.payment_entry_id is not null then perform app.take_entry_back(v.payment_entry_id, p_details ->> 'reason', (p_details ->> 'date')::date); end if;
    else
      perform app.take_corrections_back(p_id);
      update public.ledgra_pay_runs set status = p_status, journal_entry_id = null, approved_at = null, approved_by = null where id = p_id;
      if v.journal_entry_id is not null then perform app.take_entry_back(v.journal_entry_id, p_details ->> 'reason', (p_details ->> 'date')::date); end if;
    end if;

  elsif p_status = 'approved' then
    perform app.refuse_own(v.company_id, 'payroll.approve', 'pay_run', p_id, variadic v.written_by);
    if v.employee_count = 0 then raise exception 'Nobody is in this pay run.' using errcode = '23514'; end if;
    select employee_name into v_negative from public.ledgra_pay_run_lines where pay_run_id = p_id and net_pay < 0 order by position limit 1;
    if v_negative is not null then
      raise exception 'More is taken off the pay of % than there is.', v_negative using errcode = '23514';
    end if;
    perform app.refuse_double_pay(v);
    if v.currency <> v_base then
      v.exchange_rate := coalesce((p_details ->> 'exchange_rate')::numeric, v.exchange_rate, app.exchange_rate(v.company_id, v.currency, v.payment_date));
    end if;
    update public.ledgra_pay_runs set status = p_status, approved_at = now(), approved_by = auth.uid(), exchange_rate = v.exchange_rate,
      journal_entry_id = app.post_parts(v.company_id, v_entry || jsonb_build_object(
          'date', least(v.pay_period_end, v.payment_date), 'description', 'Pay run ' || v.run_number,
          'source_step', 'approved', 'exchange_rate', v.exchange_rate),
        app.part('pay_run_approved', 'wages', v.gross_total, '{"description": "Wages"}')
        || app.part('pay_run_approved', 'untaxed', v.net_total + v.withheld_total - v.gross_total, '{"description": "Reimbursements and untaxed pay"}')
        || app.part('pay_run_approved', 'employer', v.employer_total, '{"description": "Employer''s contributions"}')
        || app.part('pay_run_approved', 'net', v.net_total, '{"description": "Net pay"}')
        || app.part('pay_run_approved', 'taxes', v.withheld_total + v.employer_total, '{"description": "Taxes and contributions"}'))
    where id = p_id;

  elsif p_status = 'paid' then
    if v.status <> 'approved' then
      raise exception 'A pay run is approved before it is paid.' using errcode = 'PT409';
    elsif coalesce(p_details ->> 'bank_account_id', '') = '' then
      raise exception 'Select the bank account to pay from' using errcode = '23514';
    end if;
    update public.ledgra_pay_runs set status = p_status, paid_on = coalesce((p_details ->> 'date')::date, v.payment_date), paid_at = now(), paid_by = auth.uid(),
      bank_account_id = (p_details ->> 'bank_account_id')::uuid,
      payment_entry_id = app.post_parts(v.company_id, v_entry || jsonb_build_object(
          'date', coalesce((p_details ->> 'date')::date, v.payment_date), 'description', 'Pay run ' || v.run_number || ' paid',
          'source_step', 'paid', 'exchange_rate', case when v.currency <> v_base then coalesce((p_details ->> 'exchange_rate')::numeric,
            app.exchange_rate(v.company_id, v.currency, coalesce((p_details ->> 'date')::date, v.payment_date)), v.exchange_rate) end),
        app.part('pay_run_paid', 'net', v.net_total, jsonb_build_object('description', 'Net pay', 'account_id', v_owed_in,
          'base', case when v.currency <> v_base then app.booked_part(v.company_id, v.exchange_rate, 0, v.net_total) end))
        || app.part('pay_run_paid', 'money', v.net_total, jsonb_build_object('account_id', app.money_account(v.company_id, p_details))))
    where id = p_id;
    perform app.tell_finance(v.company_id, 'payroll.run', jsonb_build_object('text', format('Pay run %s is paid.', v.run_number)));
  end if;
  return (select to_jsonb(r) from public.ledgra_pay_runs r where id = p_id);
end $$;

create or replace function public.ledgra_move_reimbursement_run(p_id uuid, p_status text, p_date date default null) returns public.ledgra_reimbursement_runs
language plpgsql security definer set search_path = '' as $$
declare r public.ledgra_reimbursement_runs;
begin
  select * into r from public.ledgra_reimbursement_runs where id = p_id;
  perform app.require_finance(r.company_id, 'purchases.view');
  r := app.run_for_change(p_id);
  if not (case p_status when 'approved' then r.status = 'draft' when 'draft' then r.status = 'approved'
    when 'cancelled' then r.status <> 'cancelled' else false end)
  then
    raise exception 'Cannot move reimbursement run from % to %', r.status, p_status using errcode = 'PT409', detail = 'status';
  end if;
  if p_status = 'approved' then
    if app.agree(r.company_id, 'purchases.approve', 'reimbursement', p_id, r.created_by,
      app.approval_amount(r.company_id, r.currency, r.exchange_rate, r.total_amount))
    then
      perform app.set_run_status(r, 'approved');
      update public.ledgra_approval_requests set status = 'cancelled', completed_at = now() where document_id = p_id and status = 'pending';
    end if;
  else
    perform app.require_finance(r.company_id, case when r.status in ('processed', 'partially_failed') then 'purchases.post' else 'purchases.edit' end);
    perform app.end_requests(p_id);
    if p_status = 'cancelled' then
      perform app.take_entry_back(id, 'Reimbursement run ' || r.run_number || ' taken back', p_date) from public.ledgra_journal_entries
      where company_id = r.company_id and source_type = 'reimbursement_run' and source_id = p_id and is_posted and reversal_id is null;
      update public.ledgra_expenses set status = 'approved'
      where status = 'reimbursed' and id in (select expense_id from public.ledgra_reimbursement_run_lines where run_id = p_id and reimbursed_at is not null);
      update public.ledgra_reimbursement_run_lines set is_held = false, reimbursed_at = null where run_id = p_id;
    end if;
    perform app.set_run_status(r, p_status);
    if p_status = 'draft' then
      perform app.put_up(r.company_id, 'reimbursement', p_id, app.approval_amount(r.company_id, r.currency, r.exchange_rate, r.total_amount), r.created_by);
    end if;
  end if;
  select * into r from public.ledgra_reimbursement_runs where id = p_id;
  return r;
end $$;

select app.offer('public.ledgra_move_reimbursement_run(uuid,text,date)', 'authenticated');

create or replace function app.replace_used_rate() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_new public.ledgra_tax_rates := new;
begin
  if pg_trigger_depth() > 1 or not exists (
    select from public.ledgra_invoice_lines where tax_rate_id = new.id
    union all select from public.ledgra_bill_lines where tax_rate_id = new.id
    union all select from public.ledgra_credit_note_lines where tax_rate_id = new.id
    union all select from public.ledgra_estimate_lines where tax_rate_id = new.id
    union all select from public.ledgra_sales_order_lines where tax_rate_id = new.id
    union all select from public.ledgra_purchase_order_lines where tax_rate_id = new.id
    union all select from public.ledgra_journal_lines where tax_rate_id = new.id
    union all select from public.ledgra_bank_transactions where tax_rate_id = new.id)
  then
    return null;
  end if;
  update public.ledgra_tax_rates set name = old.name, rate = old.rate, is_compound = old.is_compound, is_default = false, is_active = false where id = new.id;
  v_new.id := gen_random_uuid();
  v_new.created_at := clock_timestamp();
  insert into public.ledgra_tax_rates select v_new.*;
  update public.ledgra_items set tax_rate_id = v_new.id where tax_rate_id = new.id;
  update public.ledgra_items set purchase_tax_rate_id = v_new.id where purchase_tax_rate_id = new.id;
  -- What will be written by itself, or by a rule, names its rate in its lines.
  update public.ledgra_recurring_schedules set template_data = replace(template_data::text, new.id::text, v_new.id::text)::jsonb
  where company_id = new.company_id and template_data::text like '%' || new.id || '%';
  update public.ledgra_recurring_journals set lines = replace(lines::text, new.id::text, v_new.id::text)::jsonb
  where company_id = new.company_id and lines::text like '%' || new.id || '%';
  update public.ledgra_bank_rules set actions = replace(actions::text, new.id::text, v_new.id::text)::jsonb
  where company_id = new.company_id and actions::text like '%' || new.id || '%';
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger replace_used_rate after update of rate, is_compound on public.ledgra_tax_rates for each row
  when ((old.rate, old.is_compound) is distinct from (new.rate, new.is_compound)) execute function app.replace_used_rate();

do $$
declare v_table text;
begin
  for v_table in select n.table_name from app.document_kinds d join app.numbered n on n.sequence_type = d.kind where d.kind <> 'payment_run' loop
    execute format('create trigger keep_parties_added after insert on public.%I for each row
      when (new.status <> ''draft'') execute function app.keep_parties()', v_table);
    execute format('create trigger keep_parties after update of status on public.%I for each row
      when (old.status = ''draft'' and new.status <> ''draft'') execute function app.keep_parties()', v_table);
    -- Of those that are out already, today's are the best there is.
    execute format('insert into public.ledgra_paper_parties (id, company_id, company, contact)
      select d.id, d.company_id, p.company, p.contact from public.%I d
      cross join lateral app.parties_of(d.company_id, %s) p where d.status <> ''draft''', v_table,
      case v_table when 'ledgra_goods_receipts' then '(select contact_id from public.ledgra_purchase_orders where id = d.po_id)' else 'd.contact_id' end);
  end loop;
end $$;
create trigger keep_parties after insert on public.ledgra_invoice_payments for each row execute function app.keep_parties();
insert into public.ledgra_paper_parties (id, company_id, company, contact)
select d.id, d.company_id, p.company, p.contact from public.ledgra_invoice_payments d join public.ledgra_invoices i on i.id = d.invoice_id
cross join lateral app.parties_of(d.company_id, i.contact_id) p;

create trigger guard_leave before insert or update on public.ledgra_leave_records for each row execute function app.guard_leave();
