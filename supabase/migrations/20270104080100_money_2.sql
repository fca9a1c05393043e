-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.save_expense(p_company_id uuid, p_expense jsonb, p_submit boolean) returns public.ledgra_expenses
language plpgsql security definer set search_path = '' as $$
declare
  v_old public.ledgra_expenses;
  v public.ledgra_expenses;
  v_base constant text := (select base_currency from public.ledgra_companies where id = p_company_id);
begin
  -- A new expense brings its id along, so that one whose answer got lost isn't handed in twice.
  if exists (select from public.ledgra_expenses where id = (p_expense ->> 'new_id')::uuid and submitted_by = auth.uid()) then
    p_expense := p_expense || jsonb_build_object('id', p_expense -> 'new_id');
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
    perform app.lock_books(p_company_id);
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
  returning * into v;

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
      perform app.tell_finance(p_company_id, 'approval.requested', jsonb_build_object('id', v.id, 'document_id', v.id,
        'text', format('An expense waits for an approval: %s, %s.', v.description, app.money_text(p_company_id, v.amount, v.currency))));
    end if;
  end if;
  return v;
end $$;

create or replace function public.ledgra_post_entry(p_company_id uuid, p_entry jsonb, p_lines jsonb, p_post boolean default true)
returns setof public.ledgra_journal_entries language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  v_posted public.ledgra_journal_entries;
begin
  perform app.require_finance(p_company_id, case when p_post then 'accounting.post' else 'accounting.edit' end);
  perform app.lock_books(p_company_id);
  -- Where the connection broke before the answer came, the same entry is posted again.
  select * into v_posted from public.ledgra_journal_entries where id = (p_entry ->> 'id')::uuid and company_id = p_company_id and is_posted;
  if v_posted.id is not null then
    if (v_posted.date, v_posted.description) is distinct from ((p_entry ->> 'date')::date, coalesce(p_entry ->> 'description', ''))
      or (select sum(debit) from public.ledgra_journal_lines where journal_entry_id = v_posted.id)
        is distinct from (select sum(round(coalesce((line ->> 'debit')::numeric, 0), app.booked_digits(coalesce(v_posted.currency, c.base_currency))))
          from jsonb_array_elements(p_lines) line, public.ledgra_companies c where c.id = p_company_id)
    then
      raise exception '% is posted already. Reverse it to change it.', v_posted.entry_number using errcode = 'PT409';
    end if;
    return next v_posted;
    return;
  end if;
  if coalesce(p_entry ->> 'source_type', 'manual') <> 'manual' then
    raise exception 'An entry for another record is posted with that record.' using errcode = '22023';
  elsif jsonb_path_exists(p_lines, '$[*] ? (exists (@.base_debit) || exists (@.base_credit))') then
    raise exception 'What a line is worth in the company''s currency follows from the entry''s rate.' using errcode = '22023';
  end if;
  v_id := app.post_entry(p_company_id, '{"source_type": "manual"}' || p_entry - 'created_by', p_lines, p_post);
  return query select * from public.ledgra_journal_entries where id = v_id;
end $$;

select app.offer('public.ledgra_post_entry(uuid,jsonb,jsonb,boolean)', 'authenticated');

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

create or replace function app.booked_tax(p_company_id uuid, p_from date, p_to date)
returns table (account_id uuid, is_output boolean, amount numeric)
language sql stable security definer set search_path = '' as $$
  with tax as materialized (
    select a.id, bool_or(a.is_output) as is_output from (
      select output_account_id as id, true as is_output from public.ledgra_tax_rates where company_id = p_company_id
      union all select input_account_id, false from public.ledgra_tax_rates where company_id = p_company_id
      union all select app.posting_account(p_company_id, 'output_tax'), true
      union all select app.default_account(p_company_id, 'input_tax'), false
    ) a where a.id is not null group by a.id
  ), kinds as materialized (
    select a.id,
      a.id = any (array[app.default_account(p_company_id, 'opening_balance_equity')]) as is_opening,
      a.id not in (select id from tax)
        and coalesce(a.sub_type, '') not in ('cash', 'bank', 'credit_card', 'accounts_payable', 'accounts_receivable', 'other_expense')
        and a.id is distinct from app.default_account(p_company_id, 'clearing')
        and a.id is distinct from app.default_account(p_company_id, 'bank_fees') as is_taxed
    from public.ledgra_accounts a where a.company_id = p_company_id
  ), entries as materialized (
    select e.id from public.ledgra_journal_entries e
    join public.ledgra_journal_lines l on l.journal_entry_id = e.id
    join kinds k on k.id = l.account_id
    left join tax t on t.id = l.account_id
    cross join lateral (select case when e.source_type = 'reversal' then -1 else 1 end * (l.base_debit - l.base_credit) as moved) m
    where e.company_id = p_company_id and e.is_posted
      and (e.date between p_from and p_to or e.id in (select app.late_tax_entries(p_company_id, p_from, p_to)))
    -- Tax on imports stands alone: customs are paid it, or it is owed and deductible at once. What settles a return
    -- takes both kinds of tax down.
    group by e.id having not coalesce(bool_or(k.is_opening), false) and (bool_or(k.is_taxed)
      or sum(m.moved) filter (where not t.is_output) > 0 and coalesce(sum(m.moved) filter (where t.is_output), 0) <= 0)
  )
  select t.id, t.is_output, sum(case when t.is_output then 1 else -1 end * (l.base_credit - l.base_debit))
  from entries e join public.ledgra_journal_lines l on l.journal_entry_id = e.id join tax t on t.id = l.account_id
  group by t.id, t.is_output
$$;
set check_function_bodies = on;
-- End of the functions.
