create or replace function app.run_for_change(p_id uuid) returns public.ledgra_reimbursement_runs language plpgsql security definer set search_path = '' as $$
declare r public.ledgra_reimbursement_runs;
begin
  select * into r from public.ledgra_reimbursement_runs where id = p_id;
  if r.id is null then raise exception 'Reimbursement run not found' using errcode = 'PT404'; end if;
  perform app.lock_books(r.company_id);
  select * into r from public.ledgra_reimbursement_runs where id = p_id for update;
  if r.id is null then raise exception 'Reimbursement run not found' using errcode = 'PT404'; end if;
  return r;
end $$;

create or replace function app.sum_up_run(p_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.ledgra_reimbursement_runs set (total_amount, line_count, employee_count) = (
    select coalesce(sum(amount), 0), count(*), count(distinct employee_user_id)
    from public.ledgra_reimbursement_run_lines where run_id = p_id)
  where id = p_id
$$;

create or replace function app.set_run_status(r public.ledgra_reimbursement_runs, p_status text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  update public.ledgra_reimbursement_runs set status = p_status where id = r.id;
  perform app.log_finance(r.company_id, 'reimbursement_run', r.id::text, 'reimbursement_run_' || p_status,
    jsonb_build_object('from', r.status, 'to', p_status));
end $$;

-- Takes an expense out of its run. A run whose other expenses are all paid is done then.
create or replace function app.drop_run_line(p_line_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare v_run public.ledgra_reimbursement_runs;
begin
  select r.* into v_run from public.ledgra_reimbursement_run_lines l join public.ledgra_reimbursement_runs r on r.id = l.run_id where l.id = p_line_id;
  delete from public.ledgra_reimbursement_run_lines where id = p_line_id;
  perform app.sum_up_run(v_run.id);
  if v_run.status = 'partially_failed' and not exists (
    select from public.ledgra_reimbursement_run_lines where run_id = v_run.id and reimbursed_at is null)
  then
    -- Nothing was paid at all where its last expense goes.
    perform app.set_run_status(v_run, case when v_run.journal_entry_id is null then 'cancelled' else 'processed' end);
    update public.ledgra_reimbursement_runs set processed_at = now() where id = v_run.id and status = 'processed';
  end if;
end $$;

-- Gathers expenses in a new run, or anew in a draft. An expense that is in one run can't be in another.
create or replace function public.ledgra_save_reimbursement_run(p_company_id uuid, p_run jsonb, p_expense_ids uuid[])
returns public.ledgra_reimbursement_runs language plpgsql security definer set search_path = '' as $$
declare
  r public.ledgra_reimbursement_runs;
  v_is_new constant boolean := p_run ->> 'id' is null;
  v record;
begin
  perform app.require_finance(p_company_id, 'purchases.edit');
  perform app.require_keys(p_run, '{id,payment_date,bank_account_id,currency,exchange_rate,payment_method,notes}');
  perform app.lock_books(p_company_id);
  if v_is_new then
    r.id := gen_random_uuid();
    r.company_id := p_company_id;
    r.created_by := auth.uid();
    r.created_at := clock_timestamp();
    r.status := 'draft';
    r.payment_method := 'bank_transfer';
    r.total_amount := 0;
    r.line_count := 0;
    r.employee_count := 0;
  else
    r := app.run_for_change((p_run ->> 'id')::uuid);
    if r.company_id <> p_company_id then raise exception 'Reimbursement run not found' using errcode = 'PT404'; end if;
    if r.status <> 'draft' then raise exception 'Only drafts can be changed.' using errcode = 'PT409'; end if;
  end if;
  r := jsonb_populate_record(r, p_run);
  r.updated_at := now();
  r.currency := upper(r.currency);
  if r.currency = (select base_currency from public.ledgra_companies where id = p_company_id) then r.exchange_rate := null; end if;
  if r.payment_date is null then
    raise exception 'Pick a payment date' using errcode = '23514';
  elsif r.currency is null then
    raise exception 'Currency is required' using errcode = '23514';
  elsif r.payment_method = 'bank_transfer' and r.bank_account_id is null then
    raise exception 'Select the bank account to pay from' using errcode = '23514';
  elsif coalesce(cardinality(p_expense_ids), 0) = 0 then
    raise exception 'Add at least one expense' using errcode = '23514';
  elsif cardinality(p_expense_ids) > 5000 then
    raise exception 'A run has at most 5,000 expenses.' using errcode = '22023';
  end if;

  select * into v from (
    select left(coalesce(e.description, 'Expense'), 40) as name, case
      when e.id is null then 'Expense missing from current data'
      when count(*) over (partition by ids.id) > 1 then 'Expense listed twice'
      when held.run_number is not null then 'already in run ' || held.run_number
      else app.reimbursement_refusal(e, r.currency) end as refusal
    from unnest(p_expense_ids) ids (id)
    left join public.ledgra_expenses e on e.id = ids.id and e.company_id = p_company_id
    left join lateral (
      select o.run_number from public.ledgra_reimbursement_run_lines l join public.ledgra_reimbursement_runs o on o.id = l.run_id
      where l.expense_id = e.id and l.is_held and l.run_id <> r.id
    ) held on true
  ) found where refusal is not null limit 1;
  if v.refusal is not null then raise exception '%: %', v.name, v.refusal using errcode = 'PT409'; end if;

  if v_is_new then
    r.run_number := app.next_number(p_company_id, 'reimbursement_run', 'REIMB');
    insert into public.ledgra_reimbursement_runs select r.*;
  else
    update public.ledgra_reimbursement_runs set payment_date = r.payment_date, bank_account_id = r.bank_account_id, currency = r.currency,
      exchange_rate = r.exchange_rate, payment_method = r.payment_method, notes = r.notes where id = r.id;
    delete from public.ledgra_reimbursement_run_lines where run_id = r.id;
    perform app.end_requests(r.id);
  end if;
  insert into public.ledgra_reimbursement_run_lines (company_id, run_id, expense_id, employee_user_id, amount)
  select p_company_id, r.id, e.id, e.submitted_by, e.amount from public.ledgra_expenses e where e.id = any (p_expense_ids) order by e.date, e.id;
  perform app.sum_up_run(r.id);
  select * into r from public.ledgra_reimbursement_runs where id = r.id;
  if v_is_new then
    perform app.log_finance(p_company_id, 'reimbursement_run', r.id::text, 'reimbursement_run_created', jsonb_build_object(
      'run_number', r.run_number, 'line_count', r.line_count, 'employee_count', r.employee_count, 'total', r.total_amount,
      'payment_method', r.payment_method));
  end if;
  perform app.put_up(p_company_id, 'reimbursement', r.id, app.approval_amount(p_company_id, r.currency, r.exchange_rate, r.total_amount), r.created_by);
  return r;
end $$;
select app.offer('public.ledgra_save_reimbursement_run(uuid,jsonb,uuid[])', 'authenticated');

-- Approves a run, takes it back to a draft, or calls it off. Calling off one that was paid takes its entries back,
-- as when the bank returns the money, and its expenses are owed again.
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

-- Takes an expense out of a run that hasn't paid it.
create or replace function public.ledgra_remove_run_line(p_line_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  l public.ledgra_reimbursement_run_lines;
  r public.ledgra_reimbursement_runs;
begin
  select * into l from public.ledgra_reimbursement_run_lines where id = p_line_id;
  perform app.require_finance(l.company_id, 'purchases.edit');
  r := app.run_for_change(l.run_id);
  select * into l from public.ledgra_reimbursement_run_lines where id = p_line_id for update;
  if l.id is null then return; end if;
  if r.status not in ('draft', 'partially_failed') or l.reimbursed_at is not null then
    raise exception 'This expense stays in the run.' using errcode = 'PT409';
  end if;
  perform app.drop_run_line(p_line_id);
end $$;
select app.offer('public.ledgra_remove_run_line(uuid)', 'authenticated');

-- Pays what is still open in a run: one entry clears what is owed to each person against the account that pays,
-- at the rate at which it was booked, and holds exactly the expenses that are marked as paid with it.
create or replace function public.ledgra_process_reimbursement_run(p_id uuid, p_bank_account_id uuid default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  r public.ledgra_reimbursement_runs;
  v_base text;
  v_account uuid;
  v_rate numeric;
  v_parts jsonb;
  v_paid uuid[];
  v_total numeric;
  v_failed int;
  v_passes int;
  v_entry uuid;
  v_status text;
  v_now constant timestamptz := now();
begin
  select * into r from public.ledgra_reimbursement_runs where id = p_id;
  perform app.require_finance(r.company_id, 'purchases.post');
  r := app.run_for_change(p_id);
  r.bank_account_id := coalesce(r.bank_account_id, p_bank_account_id);
  if r.status not in ('approved', 'partially_failed') then
    raise exception 'Approve the run before processing' using errcode = 'PT409';
  elsif r.bank_account_id is null and r.payment_method <> 'cash' then
    raise exception 'Pick a bank account on the run before processing' using errcode = '23514';
  elsif not exists (select from public.ledgra_reimbursement_run_lines where run_id = p_id and reimbursed_at is null) then
    raise exception 'Nothing left to process' using errcode = 'PT409';
  elsif app.posting_account(r.company_id, 'employee_reimbursements') is null then
    raise exception 'Add account code 2300 — Employee Reimbursements Payable to your chart of accounts' using errcode = '23514';
  elsif r.bank_account_id is null then
    raise exception 'Bank account is not linked to a ledger account' using errcode = '23514';
  end if;
  v_account := app.money_account(r.company_id, jsonb_build_object('bank_account_id', r.bank_account_id));
  select base_currency into v_base from public.ledgra_companies where id = r.company_id;
  if r.currency <> v_base then
    v_rate := coalesce(r.exchange_rate, app.exchange_rate(r.company_id, r.currency, r.payment_date));
    if v_rate is null then
      raise exception 'Enter the exchange rate of % on %.', r.currency, r.payment_date using errcode = '23514';
    end if;
  end if;

  -- An expense may have changed since the run was made.
  perform from public.ledgra_expenses where id in (
    select expense_id from public.ledgra_reimbursement_run_lines where run_id = p_id and reimbursed_at is null) order by id for update;
  update public.ledgra_reimbursement_run_lines l set failed_reason = left(coalesce(app.reimbursement_refusal(e, r.currency),
    case when e.amount <> l.amount then format('The amount was changed to %s', to_char(e.amount, 'FM999999999999990.00'))
      when e.submitted_by is distinct from l.employee_user_id then 'Missing submitter — cannot route reimbursement' end), 240)
  from public.ledgra_expenses e where e.id = l.expense_id and l.run_id = p_id and l.reimbursed_at is null;

  with open as (
    select l.id, l.amount, l.employee_user_id, owed.account_id, owed.base_credit,
      coalesce(nullif(trim(p.display_name), ''), nullif(trim(p.email), ''), 'Unknown employee') as name
    from public.ledgra_reimbursement_run_lines l
    join public.ledgra_expenses e on e.id = l.expense_id
    -- It is owed on the account that its own entry used; the company may have chosen another one since.
    join lateral (select account_id, base_credit from public.ledgra_journal_lines
      where journal_entry_id = e.journal_entry_id and credit > 0 order by position desc limit 1) owed on true
    left join public.profiles p on p.user_id = l.employee_user_id
    where l.run_id = p_id and l.reimbursed_at is null and l.failed_reason is null
  ), people as (
    select employee_user_id, account_id, name, sum(amount) as amount, sum(base_credit) as base, count(*) as count
    from open group by 1, 2, 3
  )
  select (select coalesce(array_agg(id), '{}') from open), (select coalesce(sum(amount), 0) from open),
    (select coalesce(jsonb_agg(jsonb_build_object('step', 'reimbursement', 'part', 'owed', 'amount', amount, 'account_id', account_id,
      'base', case when r.currency <> v_base then base end,
      'description', format('%s — %s (%s expense%s)', r.run_number, name, count, case when count <> 1 then 's' end))
      order by amount desc, name, employee_user_id), '[]') from people)
  into v_paid, v_total, v_parts;

  if v_paid <> '{}' then
    select count(*) into v_passes from public.ledgra_journal_entries
    where company_id = r.company_id and source_type = 'reimbursement_run' and source_id = p_id;
    v_entry := app.post_parts(r.company_id, jsonb_build_object('date', r.payment_date, 'description', 'Reimbursement run ' || r.run_number,
        'source_type', 'reimbursement_run', 'source_id', p_id, 'source_step', case when v_passes > 0 then 'pass ' || v_passes + 1 else '' end,
        'reference', r.run_number, 'currency', r.currency, 'exchange_rate', v_rate),
      v_parts || app.part('reimbursement', 'money', v_total,
        jsonb_build_object('account_id', v_account, 'description', r.run_number || ' — bank disbursement')));
    update public.ledgra_expenses set status = 'reimbursed'
    where id in (select expense_id from public.ledgra_reimbursement_run_lines where id = any (v_paid));
    update public.ledgra_reimbursement_run_lines set reimbursed_at = v_now where id = any (v_paid);
  end if;
  select count(*) into v_failed from public.ledgra_reimbursement_run_lines where run_id = p_id and reimbursed_at is null;
  v_status := case when v_failed = 0 then 'processed' else 'partially_failed' end;
  update public.ledgra_reimbursement_runs set status = v_status, bank_account_id = r.bank_account_id, exchange_rate = v_rate,
    journal_entry_id = coalesce(v_entry, journal_entry_id), processed_at = case when v_failed = 0 then v_now else processed_at end
  where id = p_id;
  perform app.log_finance(r.company_id, 'reimbursement_run', p_id::text, 'reimbursement_run_' || v_status, jsonb_build_object(
    'succeeded', cardinality(v_paid), 'failed', v_failed, 'total_lines', r.line_count, 'journal_entry_id', v_entry));
  return jsonb_build_object('succeeded', cardinality(v_paid), 'failed', v_failed);
end $$;
select app.offer('public.ledgra_process_reimbursement_run(uuid,uuid)', 'authenticated');

create or replace function public.ledgra_delete_reimbursement_run(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare r public.ledgra_reimbursement_runs;
begin
  select * into r from public.ledgra_reimbursement_runs where id = p_id;
  perform app.require_finance(r.company_id, 'purchases.edit');
  r := app.run_for_change(p_id);
  if r.status not in ('draft', 'cancelled') then
    raise exception 'Only draft or cancelled runs can be deleted' using errcode = 'PT409';
  elsif r.journal_entry_id is not null then
    raise exception 'This run was paid and taken back. It stays with its entries.' using errcode = 'PT409';
  end if;
  perform app.end_requests(p_id);
  delete from public.ledgra_reimbursement_runs where id = p_id;
  perform app.log_finance(r.company_id, 'reimbursement_run', p_id::text, 'reimbursement_run_deleted', jsonb_build_object('run_number', r.run_number));
end $$;
select app.offer('public.ledgra_delete_reimbursement_run(uuid)', 'authenticated');

create or replace function public.ledgra_note_reimbursement_exported(p_id uuid, p_line_ids uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
declare v_company constant uuid := (select company_id from public.ledgra_reimbursement_runs where id = p_id);
begin
  perform app.require_finance(v_company, 'purchases.post');
  update public.ledgra_reimbursement_runs set exported_at = now() where id = p_id;
  update public.ledgra_reimbursement_run_lines set exported_at = now() where run_id = p_id and id = any (p_line_ids);
  perform app.log_finance(v_company, 'reimbursement_run', p_id::text, 'reimbursement_run_exported', jsonb_build_object('at', now()));
end $$;
select app.offer('public.ledgra_note_reimbursement_exported(uuid,uuid[])', 'authenticated');
