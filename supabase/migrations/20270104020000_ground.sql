-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.inkseal_sign(jsonb,jsonb,text);

drop function app.read_ceremony(jsonb);

drop function app.standing_document_but_expenses(uuid);

drop function app.inkseal_read_ceremony(jsonb);

drop function app.merge_finance_settings(uuid,jsonb);

drop function app.delete_finance_company(uuid,text);

drop function app.may_use_files_but_loans(text[],boolean);

drop function app.default_account_codes_without_pay();

drop function app.post_described_parts(uuid,jsonb,jsonb);

drop function app.named_account(uuid,jsonb);

drop function app.save_document_by_hand(uuid,text,jsonb,jsonb,text,jsonb);

drop function app.still_waits_elsewhere(text,uuid);

drop function app.protect_finance_rows(regclass,text,text);

drop function app.protect_finance_amounts(regclass,text,text);

drop function app.may_use_journal_files(text[],boolean);

drop function app.standing_trade_document(uuid);

drop function app.standing_other_document(uuid);

drop function app.standing_document_elsewhere(uuid);

drop function app.seal_of_lines(uuid);

drop function app.post_named_parts(uuid,jsonb,jsonb);

drop function app.transfer_with_lines(uuid,jsonb);

drop function app.delete_payment(text,uuid,text);

drop function app.standing_document_without_pay(uuid);

drop function app.write_pay_run(uuid,jsonb,jsonb);

drop function app.standing_document_but_matches(uuid);

drop function app.agree_to_expense(uuid);

drop function app.hr_people_with_pay(uuid);

drop function app.unpost_bank_line(uuid,text);

drop function app.import_bank_lines(uuid,jsonb,jsonb);

create or replace function public.may_use_files(p_paths text[], p_write boolean default false) returns boolean
language sql stable security definer set search_path = '' as $$
  select app.may_use_equity_files(p_paths, p_write) and app.may_use_finance_files(p_paths) and app.may_use_entry_files(p_paths, p_write)
    and app.may_use_receipts(p_paths, p_write) and app.may_use_loan_files(p_paths, p_write)
$$;

select app.offer('public.may_use_files(text[],boolean)', 'authenticated');

create or replace function app.protect_finance(p_table regclass, p_read text, p_write text) returns void
language plpgsql set search_path = '' as $$
declare
  v_may constant text := 'company_id = any ((select app.my_finance_companies(%L))::uuid[])';
  v_read constant text := format(v_may, app.check_finance_capability(p_read));
  v_write constant text := format(v_may, app.check_finance_capability(p_write));
begin
  perform app.lock_table(p_table);
  execute format('create policy read on %s for select to authenticated using (%s)', p_table, v_read);
  execute format('create policy add on %s for insert to authenticated with check (%s)', p_table, v_write);
  execute format('create policy change on %s for update to authenticated using (%s)', p_table, v_write);
  execute format('create policy remove on %s for delete to authenticated using (%s)', p_table, v_write);
  perform app.keep_amounts_finite(p_table);
  perform app.keep_days_of_our_time(p_table);
end $$;

create or replace function app.money_account(p_company_id uuid, p_where jsonb) returns uuid
language plpgsql stable security definer set search_path = '' as $$
declare v_id uuid := nullif(p_where ->> 'account_id', '');
begin
  if coalesce(p_where ->> 'bank_account_id', '') <> '' then
    select account_id into v_id from public.ledgra_bank_accounts where id = (p_where ->> 'bank_account_id')::uuid and company_id = p_company_id;
    if v_id is null then raise exception 'Bank account not found' using errcode = 'PT404'; end if;
  end if;
  if v_id in (app.posting_account(p_company_id, 'receivables'), app.posting_account(p_company_id, 'payables')) then
    raise exception 'Choose the account that the money went to or came from, not one of open invoices or bills.' using errcode = '23514';
  end if;
  return v_id;
end $$;

create or replace function app.default_account_codes() returns jsonb language sql immutable set search_path = '' as $$
  select '{
    "sales": "4000", "output_tax": "2200", "input_tax": "1410",
    "receivables": "1200", "customer_credits": "2400", "payables": "2000", "supplier_credits": "1250",
    "purchases": "5100", "employee_reimbursements": "2300",
    "inventory": "1300", "inventory_in_transit": "1310", "goods_not_billed": "2050", "cost_of_goods": "5000",
    "price_variance": "5200", "shrinkage": "5300", "write_off": "5310", "gain": "4900", "revaluation": "5320",
    "clearing": "1090", "retained_earnings": "3900", "opening_balance_equity": "3800",
    "bank_fees": "6800", "interest_income": "7100", "interest_expense": "8100", "rounding": "8900",
    "realized_gain": "7300", "realized_loss": "8300", "unrealized_gain": "7310", "unrealized_loss": "8310",
    "wages": "6100", "employer_contributions": "6110", "payroll_taxes": "2310", "net_pay": "2310"
  }'::jsonb
$$;

create or replace function public.ledgra_import_bank_lines(p_bank_account_id uuid, p_lines jsonb, p_statement jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  b public.ledgra_bank_accounts;
  v_ids uuid[];
  v_id uuid;
  v_first date;
  v_last date;
begin
  select * into b from public.ledgra_bank_accounts where id = p_bank_account_id;
  perform app.require_finance(b.company_id, 'banking.edit');
  if jsonb_array_length(p_lines) not between 1 and 20000 then
    raise exception 'A statement has 1 to 20,000 lines. Split a longer one.' using errcode = '22023';
  end if;
  v_ids := app.add_bank_lines(b.id, p_lines);
  insert into public.ledgra_bank_statements (company_id, bank_account_id, file_name, account_holder, account_number, currency, line_count, added_count)
  values (b.company_id, b.id, coalesce(p_statement ->> 'file_name', 'Statement'), nullif(p_statement ->> 'account_holder', ''),
    nullif(p_statement ->> 'account_number', ''), coalesce(nullif(p_statement ->> 'currency', ''), b.currency), jsonb_array_length(p_lines), cardinality(v_ids))
  returning id into v_id;
  insert into public.ledgra_bank_statement_lines (company_id, statement_id, line_number, date, value_date, reference_number, description, amount, balance)
  select b.company_id, v_id, n, l.date, l.value_date, nullif(trim(l.reference), ''), nullif(trim(l.description), ''),
    case l.txn_type when 'credit' then l.amount else -l.amount end, coalesce(l.balance, 0)
  from jsonb_array_elements(p_lines) with ordinality x (line, n)
  cross join lateral jsonb_to_record(x.line) l (date date, value_date date, reference text, description text, amount numeric, txn_type text, balance numeric);
  if p_statement ->> 'closing_balance' is not null then
    select max((line ->> 'date')::date) into v_last from jsonb_array_elements(p_lines) line;
    select min(date) into v_first from public.ledgra_bank_transactions where bank_account_id = b.id and not from_books;
    -- The bank doesn't know yet what the books alone tell of since its first line.
    update public.ledgra_bank_accounts set balance = (p_statement ->> 'closing_balance')::numeric + coalesce((
      select sum(case txn_type when 'credit' then amount else -amount end) from public.ledgra_bank_transactions
      where bank_account_id = b.id and status <> 'excluded' and (date > v_last or from_books and date >= v_first)), 0)
    where id = b.id;
  end if;
  return jsonb_build_object('statement_id', v_id, 'added', to_jsonb(v_ids), 'known', jsonb_array_length(p_lines) - cardinality(v_ids));
end $$;

select app.offer('public.ledgra_import_bank_lines(uuid,jsonb,jsonb)', 'authenticated');

create or replace function public.ledgra_unpost_bank_txn(p_txn_id uuid, p_reason text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  c record;
  v public.ledgra_bank_transactions;
  e public.ledgra_journal_entries;
  v_invoices uuid[];
  v_bills uuid[];
begin
  perform app.require_finance((select company_id from public.ledgra_bank_transactions where id = p_txn_id), 'banking.post');
  v := app.take_bank_line(p_txn_id);
  for c in
    select 'retainer' as kind, id from public.ledgra_retainers where bank_line_id = v.id and status <> 'void'
    union all select 'vendor_credit', id from public.ledgra_vendor_credits where bank_line_id = v.id and status <> 'void'
  loop
    perform app.move_document(c.kind, c.id, 'void', jsonb_strip_nulls(jsonb_build_object('reason', p_reason,
      'date', case when app.closed_because(v.company_id, v.date) is null then v.date end)));
  end loop;

  v := app.take_bank_line(p_txn_id);
  if v.is_reconciled or v.status = 'reconciled' then
    raise exception 'Reconciled — unreconcile first' using errcode = 'PT409', detail = 'status';
  elsif v.journal_entry_id is null or v.matched_to is not null then
    raise exception 'This line isn''t posted.' using errcode = 'PT409', detail = 'status';
  elsif exists (select from public.ledgra_bank_transactions where matched_to = v.id) then
    perform app.unmatch_bank_line(v.id);
    return;
  end if;
  select * into strict e from public.ledgra_journal_entries where id = v.journal_entry_id;
  if e.source_type not in ('bank_txn', 'bank_transfer') then
    raise exception 'This line came with entry %. Take that back where it was recorded, and the line goes with it.',
      coalesce(e.entry_number, '"' || e.description || '"') using errcode = 'PT409', detail = 'elsewhere';
  end if;
  -- A transfer's other line may be in a month that is sealed.
  perform app.take_bank_line(id) from public.ledgra_bank_transactions where journal_entry_id = e.id and id <> v.id;
  if exists (select from public.ledgra_bank_transactions where journal_entry_id = e.id and is_reconciled) then
    raise exception 'The other line of this transfer is reconciled — unreconcile it first' using errcode = 'PT409', detail = 'status';
  end if;
  perform app.reverse_entry(e.id, case when app.closed_because(e.company_id, e.date,
    (select array_agg(account_id) from public.ledgra_journal_lines where journal_entry_id = e.id)) is null then e.date end, p_reason);
  with gone as (delete from public.ledgra_invoice_payments where journal_entry_id = e.id returning invoice_id)
  select array_agg(distinct invoice_id) into v_invoices from gone;
  with gone as (delete from public.ledgra_bill_payments where journal_entry_id = e.id returning bill_id)
  select array_agg(distinct bill_id) into v_bills from gone;
  perform app.settle('invoice', id) from unnest(v_invoices) id;
  perform app.settle('bill', id) from unnest(v_bills) id;
end $$;

select app.offer('public.ledgra_unpost_bank_txn(uuid,text)', 'authenticated');

create or replace function app.transfer(p_company_id uuid, p_transfer jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  t record;
  v_from public.ledgra_bank_accounts;
  v_to public.ledgra_bank_accounts;
  v_line public.ledgra_bank_transactions;
  v_id constant uuid := gen_random_uuid();
  v_base constant text := (select base_currency from public.ledgra_companies where id = p_company_id);
  v_note text;
  v_entry uuid;
  v_fitting uuid[];
  v_lines uuid[] := '{}';
  v_side record;
begin
  perform app.require_keys(p_transfer, '{from_bank_account_id,to_bank_account_id,transfer_date,amount,reference,memo,from_line_id,to_line_id}');
  perform app.lock_books(p_company_id);
  select * into t from jsonb_to_record(p_transfer) x (from_bank_account_id uuid, to_bank_account_id uuid, transfer_date date,
    amount numeric, reference text, memo text, from_line_id uuid, to_line_id uuid);
  select * into v_from from public.ledgra_bank_accounts where id = t.from_bank_account_id and company_id = p_company_id;
  select * into v_to from public.ledgra_bank_accounts where id = t.to_bank_account_id and company_id = p_company_id;
  if v_from.id is null or v_to.id is null then
    raise exception 'One of the bank accounts could not be found' using errcode = '23514';
  elsif v_from.id = v_to.id then
    raise exception 'From and To accounts must differ' using errcode = '23514';
  elsif v_from.currency <> v_to.currency then
    raise exception 'Cannot transfer between % and % accounts without FX', v_from.currency, v_to.currency using errcode = '23514';
  elsif t.transfer_date is null then
    raise exception 'Transfer date is required' using errcode = '23514';
  end if;
  t.amount := round(t.amount, app.booked_digits(v_from.currency));
  if coalesce(t.amount, 0) <= 0 then
    raise exception 'Amount must be greater than zero' using errcode = '23514';
  end if;
  v_note := ' — ' || coalesce(nullif(trim(t.memo), ''), nullif(trim(t.reference), ''));
  v_entry := app.post_entry(p_company_id, jsonb_strip_nulls(jsonb_build_object('date', t.transfer_date,
      'description', left(concat(format('Transfer from %s to %s', v_from.account_name, v_to.account_name), v_note), 240),
      'reference', nullif(trim(t.reference), ''), 'source_type', 'bank_transfer', 'source_id', v_id, 'currency', v_from.currency,
      'exchange_rate', case when v_from.currency <> v_base then app.known_rate(p_company_id, v_from.currency, t.transfer_date) end)),
    jsonb_build_array(jsonb_build_object('account_id', v_to.account_id, 'debit', t.amount),
      jsonb_build_object('account_id', v_from.account_id, 'credit', t.amount)));

  for v_side in select * from (values (v_from.id, 'debit', t.from_line_id, 'Transfer to account'),
    (v_to.id, 'credit', t.to_line_id, 'Transfer from account')) s (bank_id, txn_type, line_id, description)
  loop
    if v_side.line_id is null then
      select array_agg(id) into v_fitting from public.ledgra_bank_transactions
      where company_id = p_company_id and bank_account_id = v_side.bank_id and txn_type = v_side.txn_type
        and amount = t.amount and not from_books and status in ('uncategorized', 'ai_suggested')
        and date between t.transfer_date - 5 and t.transfer_date + 5 and app.sealed_report(bank_account_id, date) is null;
      if cardinality(v_fitting) = 1 then v_side.line_id := v_fitting[1]; end if;
    end if;
    if v_side.line_id is null then
      insert into public.ledgra_bank_transactions (company_id, bank_account_id, date, description, reference, amount, txn_type,
        status, classification_source, journal_entry_id, transfer_id, from_books)
      values (p_company_id, v_side.bank_id, t.transfer_date, concat(v_side.description, v_note), nullif(trim(t.reference), ''),
        t.amount, v_side.txn_type, 'posted', 'books', v_entry, v_id, true)
      returning id into v_side.line_id;
    else
      v_line := app.take_bank_line(v_side.line_id);
      perform app.require_open_line(v_line);
      if v_line.bank_account_id <> v_side.bank_id or v_line.txn_type <> v_side.txn_type then
        raise exception 'A transfer takes money from one account and brings it to the other. These lines don''t.' using errcode = '23514';
      elsif v_line.amount <> t.amount then
        raise exception 'The transfer is %, and the bank''s line %. Post what differs, such as a fee, by itself.',
          to_char(t.amount, 'FM999999999999990.00'), to_char(v_line.amount, 'FM999999999999990.00') using errcode = '23514';
      end if;
      update public.ledgra_bank_transactions set status = 'posted', journal_entry_id = v_entry, transfer_id = v_id
      where id = v_line.id;
    end if;
    v_lines := v_lines || v_side.line_id;
  end loop;
  return jsonb_build_object('transfer_id', v_id, 'journal_entry_id', v_entry, 'from_line_id', v_lines[1], 'to_line_id', v_lines[2]);
end $$;

create or replace function public.ledgra_delete_company(p_company_id uuid, p_name text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform app.require_finance(p_company_id, 'admin');
  perform app.lock_books(p_company_id);
  if not exists (select from public.ledgra_companies where id = p_company_id and trim(name) = trim(p_name)) then
    raise exception 'Type the company''s name as it is written to delete it.' using errcode = '22023';
  end if;
  update public.sharewick_companies
  set ledgra_company_id = null, ledgra_sbc_expense_account_id = null, ledgra_apic_account_id = null
  where ledgra_company_id = p_company_id;
  delete from public.ledgra_companies where id = p_company_id;
end $$;

select app.offer('public.ledgra_delete_company(uuid,text)', 'authenticated');

create or replace function public.ledgra_merge_settings(p_company_id uuid, p_patch jsonb) returns public.ledgra_companies
language plpgsql security definer set search_path = '' as $$
declare
  v_before constant uuid := app.posting_account(p_company_id, 'inventory');
  v_company public.ledgra_companies;
begin
  perform app.require_finance(p_company_id, 'settings.edit');
  update public.ledgra_companies c set settings = (
    select coalesce(jsonb_object_agg(key, value), '{}') from jsonb_each(c.settings || p_patch)
    where value <> 'null' or not p_patch ? key)
  where id = p_company_id returning * into v_company;
  if v_before is distinct from app.posting_account(p_company_id, 'inventory') and exists (
    select from public.ledgra_stock_locations l join public.ledgra_items i on i.id = l.item_id
    where l.company_id = p_company_id and l.value <> 0 and i.inventory_account_id is null)
  then
    raise exception 'Stock is booked on "%". Choose that account on the items in stock before another becomes the default.',
      (select name from public.ledgra_accounts where id = v_before) using errcode = 'PT409';
  end if;
  perform app.log_finance(p_company_id, 'settings', p_company_id::text, 'updated',
    jsonb_build_object('keys', (select jsonb_agg(key) from jsonb_object_keys(p_patch) key)));
  return v_company;
end $$;

select app.offer('public.ledgra_merge_settings(uuid,jsonb)', 'authenticated');

create or replace function app.may_use_entry_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path
    cross join lateral (select string_to_array(path, '/') as parts) p
    where parts[2] = 'fiscora' and not (case
      when parts[3] = 'journals' then exists (
        select from public.ledgra_journal_entries e join public.ledgra_companies c on c.id = e.company_id
        where e.id::text = parts[4] and c.workspace_id::text = parts[1]
          and c.id = any (app.my_finance_companies(case when p_write then 'accounting.edit' else 'accounting.view' end)))
      when p_write then exists (
        select from public.ledgra_companies c
        where c.workspace_id::text = parts[1] and public.ledgra_user_role(c.id) <> 'ledgra_viewer'
          and (c.id::text = any (parts) or not exists (
            select from public.ledgra_companies named where named.workspace_id = c.workspace_id and named.id::text = any (parts))))
      else true end
    and case parts[3]
      when 'reconciliations' then not p_write and exists (
        select from public.ledgra_reconciliation_reports r join public.ledgra_companies c on c.id = r.company_id
        where r.id::text = parts[4] and c.workspace_id::text = parts[1] and c.id = any (app.my_finance_companies('banking.view')))
      when 'bank-statements' then exists (
        select from public.ledgra_companies c
        where c.id::text = parts[4] and c.workspace_id::text = parts[1]
          and c.id = any (app.my_finance_companies(case when p_write then 'banking.edit' else 'banking.view' end)))
        and not (p_write and exists (select from public.ledgra_reconciliation_signoffs where statement_file_s3_key = path))
      else true end))
$$;

create or replace function public.ledgra_save_document(
  p_company_id uuid, p_kind text, p_document jsonb, p_lines jsonb default null, p_status text default null, p_details jsonb default '{}'
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  k app.document_kinds;
  v_document jsonb := p_document;
  v_lines jsonb;
  v_key text;
  v_id uuid;
begin
  -- As many rows as any other request writes: everyone else waits for it.
  if jsonb_array_length(p_lines) > 5000 then
    raise exception 'A document has at most 5,000 lines.' using errcode = '22023';
  end if;
  select * into k from app.document_kinds where kind = p_kind;
  perform app.require_finance(p_company_id, coalesce(k.area, 'sales') || '.edit');
  select key into v_key from jsonb_object_keys(p_document) key
  where key ~ '^(company_id|status|subtotal|total|.*_total|amount_.*|created_.*|updated_at|journal_.*|converted_.*|linked_.*|source_.*|sent_at|paid_at|posted_at|received_at|processed_at|exported_at|approval_status|refund_amount|refund_credit_note_id|total_amount|line_count)$'
    and not (key = 'total' and p_kind = 'credit_note') limit 1;
  if v_key is not null then
    raise exception '"%" follows from the rest of the document.', v_key using errcode = '22023';
  elsif k.kind not in ('delivery_note', 'sales_return', 'payment_run', 'goods_receipt') and coalesce(p_document ->> 'contact_id', '') = ''
    and (p_document ->> 'id' is null or p_document ? 'contact_id') then
    raise exception '% is required', case k.area when 'purchases' then 'Vendor' else 'Customer' end using errcode = '23514';
  elsif k.is_priced and p_lines = '[]' or k.is_priced and p_lines is null and p_document ->> 'id' is null and p_kind <> 'credit_note' then
    raise exception 'At least one line is required' using errcode = '23514';
  end if;
  -- A credit without lines is an amount alone.
  if p_kind = 'credit_note' and p_lines is null and v_document ? 'total' then
    if coalesce((v_document ->> 'total')::numeric, 0) <= 0 then
      raise exception 'Total must be greater than zero' using errcode = '23514';
    end if;
    v_document := v_document || jsonb_build_object('subtotal', v_document -> 'total');
  end if;
  if p_lines is not null then
    select coalesce(jsonb_agg(line - '{received_cost,quantity_received,shipped_quantity}'::text[] order by n), '[]') into v_lines
    from jsonb_array_elements(p_lines) with ordinality l (line, n);
  end if;
  v_id := app.save_document(p_company_id, p_kind, v_document, v_lines);
  if p_status is not null then
    perform app.require_step(p_company_id, p_kind, p_status);
    perform app.move_document(p_kind, v_id, p_status, p_details);
  end if;
  return app.document_row(p_kind, v_id);
end $$;

select app.offer('public.ledgra_save_document(uuid,text,jsonb,jsonb,text,jsonb)', 'authenticated');

create or replace function app.standing_document(p_entry_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select 'the match of a bank line' from public.ledgra_journal_entries
  where id = p_entry_id and source_type = 'bank_txn' and source_step = 'difference'
  union all select case e.source_type when 'bank_transfer' then 'a transfer between bank accounts' else 'a line of the bank' end
  from public.ledgra_journal_entries e join public.ledgra_bank_transactions t on t.journal_entry_id = e.id
  where e.id = p_entry_id and e.source_type in ('bank_txn', 'bank_transfer')
  union all select 'invoice ' || invoice_number from public.ledgra_invoices where journal_entry_id = p_entry_id
  union all select 'bill ' || bill_number from public.ledgra_bills where journal_entry_id = p_entry_id
  union all select 'credit note ' || credit_number from public.ledgra_credit_notes where journal_entry_id = p_entry_id
  union all select 'retainer ' || retainer_number from public.ledgra_retainers where journal_entry_id = p_entry_id
  union all select 'vendor credit ' || credit_number from public.ledgra_vendor_credits where journal_entry_id = p_entry_id
  union all select 'a payment' from public.ledgra_invoice_payments where journal_entry_id = p_entry_id
  union all select 'a payment' from public.ledgra_bill_payments where journal_entry_id = p_entry_id
  union all select 'the use of a credit' from public.ledgra_credit_uses where journal_entry_id = p_entry_id
  union all select 'a movement of stock' from public.ledgra_stock_movements where journal_entry_id = p_entry_id
  union all select 'an expense posting of the cap table' from public.sharewick_journal_postings where journal_entry_id = p_entry_id
  union all select 'return ' || r.rma_number
  from public.ledgra_journal_entries e join public.ledgra_sales_returns r on r.id = e.source_id
  where e.id = p_entry_id and e.source_type = 'sales_return' and e.source_step = 'refunded' and r.status = 'refunded'
  union all select 'a landed cost' from public.ledgra_landed_costs where journal_entry_id = p_entry_id
  union all select 'pay run ' || run_number from public.ledgra_pay_runs where p_entry_id in (journal_entry_id, payment_entry_id)
  union all select 'an approved expense' from public.ledgra_expenses where journal_entry_id = p_entry_id
  union all select 'reimbursement run ' || r.run_number
  from public.ledgra_journal_entries e join public.ledgra_reimbursement_runs r on r.id = e.source_id
  where e.id = p_entry_id and e.source_type = 'reimbursement_run' and r.status <> 'cancelled'
  limit 1
$$;

create or replace function public.ledgra_hr_people(p_company_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_sees_pay constant boolean := exists (
    select from public.ledgra_companies where id = p_company_id and workspace_id = any (app.my_pay_workspaces('payroll.view')));
begin
  perform app.require_finance(p_company_id, 'payroll.view');
  return (
    select coalesce(jsonb_agg(jsonb_build_object(
      'id', h.id, 'first_name', h.first_name, 'last_name', h.last_name, 'email', h.email, 'job_title', h.job_title,
      'department', d.name, 'employment_type', h.employment_type, 'employment_status', h.employment_status,
      'hire_date', h.hire_date, 'termination_date', h.termination_date, 'salary', case when v_sees_pay then h.salary end,
      'notes', case when v_sees_pay then h.notes end, 'created_at', h.created_at, 'updated_at', h.updated_at
    ) order by h.first_name, h.last_name, h.id), '[]')
    from public.ledgra_companies c
    join public.crewden_employees h on h.workspace_id = c.workspace_id
    left join public.crewden_departments d on d.id = h.department_id and d.workspace_id = c.workspace_id
    where c.id = p_company_id);
end $$;

select app.offer('public.ledgra_hr_people(uuid)', 'authenticated');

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

create or replace function app.post_parts(p_company_id uuid, p_entry jsonb, p_parts jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_owed constant uuid[] := array[app.posting_account(p_company_id, 'receivables'), app.posting_account(p_company_id, 'payables')];
  v_name text;
  v_digits int;
  v_base text;
  v_rate constant numeric := coalesce((p_entry ->> 'exchange_rate')::numeric, 1);
  v record;
begin
  select a.name into v_name
  from jsonb_to_recordset(p_parts) x (step text, part text, amount numeric, account_id uuid)
  join app.postings p on p.step = x.step and p.part = x.part and p.purpose not in ('receivables', 'payables')
  join public.ledgra_accounts a on a.id = x.account_id
  where x.amount <> 0
    and x.step = any ('{invoice,credit_note,bill,retainer,vendor_credit,grn,sale,sale_return,transfer_out,transfer_in,adjustment,opening,landed_cost}')
    and x.account_id = any (v_owed)
    -- What was booked there before can still be taken back.
    and p_entry ->> 'source_step' is distinct from 'taken back'
  limit 1;
  if v_name is not null then
    raise exception '"%" holds what open invoices and bills come to. Choose another account for this.', v_name using errcode = '23514';
  end if;

  select base_currency, app.booked_digits(base_currency) into strict v_base, v_digits from public.ledgra_companies where id = p_company_id;
  with parts as (
    select n, p.step, p.part, p.amount, p.base, p.account_id, coalesce(p.description, t.description) as description,
      coalesce(p.contact_id, (p_entry ->> 'contact_id')::uuid) as contact_id, p.project_id, p.tax_rate_id, t.side, t.purpose,
      case when p.amount <> 0 then p.amount else p.base end < 0 as is_turned
    from jsonb_array_elements(p_parts) with ordinality x (part, n)
    cross join lateral jsonb_to_record(x.part) p (step text, part text, amount numeric, base numeric, account_id uuid,
      description text, contact_id uuid, project_id uuid, tax_rate_id uuid)
    left join app.postings t on t.step = p.step and t.part = p.part
  ), purposes as materialized (
    select purpose, app.posting_account(p_company_id, purpose) as id from parts where account_id is null group by purpose
  ), lines as (
    select min(n) as n, coalesce(p.account_id, a.id) as account_id, (p.side = 'debit') <> p.is_turned as is_debit,
      sum(abs(p.amount)) as amount, case when count(p.base) > 0 then sum(abs(coalesce(p.base, round(p.amount / v_rate, v_digits)))) end as base,
      p.description, p.contact_id, p.project_id, p.tax_rate_id, min(p.purpose) as purpose, bool_or(p.side is null) as is_unknown,
      min(p.step || ' ' || p.part) as name
    from parts p left join purposes a on a.purpose = p.purpose
    where p.amount <> 0 or p.base <> 0
    group by 2, 3, p.description, p.contact_id, p.project_id, p.tax_rate_id
  )
  select jsonb_agg(jsonb_strip_nulls(jsonb_build_object('account_id', account_id, 'description', description,
      'contact_id', contact_id, 'project_id', project_id, 'tax_rate_id', tax_rate_id,
      case when is_debit then 'debit' else 'credit' end, amount,
      case when is_debit then 'base_debit' else 'base_credit' end, base)) order by n) as lines,
    min(name) filter (where is_unknown) as unknown, min(purpose) filter (where account_id is null) as missing,
    -- Only amounts booked at different rates leave more over than their rounding.
    sum(case when is_debit then 1 else -1 end * coalesce(base, round(amount / v_rate, v_digits))) as rest,
    count(*) as count, count(base) > 0 as is_mixed
  into v from lines;
  if v.unknown is not null then
    raise exception 'Nothing says how "%" is posted.', v.unknown;
  elsif v.missing is not null then
    raise exception 'Set an account for "%" in Default Accounts.', replace(v.missing, '_', ' ') using errcode = '23514';
  elsif v.lines is null then
    return null;
  end if;
  if v.is_mixed and abs(v.rest) > v.count * 0.5 * 10 ^ -v_digits then
    v.lines := v.lines || jsonb_build_object('account_id', app.default_account(p_company_id, case when v.rest > 0 then 'realized_gain' else 'realized_loss' end),
      case when v.rest > 0 then 'base_credit' else 'base_debit' end, abs(v.rest), 'description', 'Exchange difference');
  end if;
  return app.post_entry(p_company_id, p_entry - 'contact_id', v.lines);
end $$;

create or replace function public.ledgra_still_waits(p_event text, p_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select case p_event
    when 'reconciliation.drift' then exists (select from public.ledgra_archive_alerts where id = p_id and status = 'open')
    when 'invoice.overdue' then exists (select from public.ledgra_invoices where id = p_id and amount_due > 0)
    when 'bill.due' then exists (select from public.ledgra_bills where id = p_id and amount_due > 0)
    -- Where no rule names who agrees to an expense, the expense itself waits.
    when 'approval.requested' then exists (select from public.ledgra_approval_requests where id = p_id and status = 'pending')
      or exists (select from public.ledgra_expenses where id = p_id and status = 'pending' and submitted_at is not null)
    else false end
$$;

select app.offer('public.ledgra_still_waits(text,uuid)', 'service_role');

create or replace function public.ledgra_save_pay_run(p_company_id uuid, p_run jsonb, p_lines jsonb default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_pay_runs;
  v_line record;
begin
  perform app.require_finance(p_company_id, 'payroll.edit');
  perform app.require_keys(p_run, '{id,seen,country,currency,exchange_rate,pay_frequency,pay_period_start,pay_period_end,payment_date}');
  if jsonb_array_length(p_lines) > 5000 then
    raise exception 'A pay run has at most 5,000 people.' using errcode = '22023';
  elsif p_run ->> 'country' <> all ('{US,IN,UK,AE,SA}') then
    raise exception 'Pay can''t be worked out for this country, so nobody there would be taxed.' using errcode = '22023';
  end if;
  if p_run ->> 'id' is not null then
    v := app.take_pay_run((p_run ->> 'id')::uuid, 'payroll.edit');
    if v.updated_at <> (p_run ->> 'seen')::timestamptz then
      raise exception 'Someone has changed this pay run since you opened it. Look at it again.' using errcode = 'PT409';
    elsif v.company_id <> p_company_id or v.status <> 'draft' then
      raise exception 'Pay run % is % and stays as it is.', v.run_number, v.status using errcode = 'PT409';
    end if;
    perform app.write_row('ledgra_pay_runs', p_run - 'seen');
  else
    perform app.lock_pay(p_company_id);
    v.id := app.write_row('ledgra_pay_runs', jsonb_strip_nulls(p_run - 'seen')
      || jsonb_build_object('company_id', p_company_id, 'run_number', app.next_number(p_company_id, 'pay_run', 'PAY')));
  end if;
  select * into v from public.ledgra_pay_runs where id = v.id;
  if p_lines is not null then
    delete from public.ledgra_pay_run_lines where pay_run_id = v.id;
    for v_line in select line, n from jsonb_array_elements(p_lines) with ordinality l (line, n) loop
      -- New rows always: an id could be that of another company's line.
      perform app.write_pay_line(v, v_line.line - 'id', v_line.n::int);
    end loop;
  end if;
  perform app.refuse_double_pay(v);
  return to_jsonb(app.sum_pay_run(v.id));
end $$;

select app.offer('public.ledgra_save_pay_run(uuid,jsonb,jsonb)', 'authenticated');

create or replace function public.ledgra_delete_payment(p_kind text, p_payment_id uuid, p_reason text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  d jsonb;
begin
  if p_kind = 'bill' then
    select company_id, bill_id as document_id, journal_entry_id, payment_run_id into v from public.ledgra_bill_payments where id = p_payment_id;
  else
    select company_id, invoice_id as document_id, journal_entry_id, null::uuid as payment_run_id into v from public.ledgra_invoice_payments where id = p_payment_id;
  end if;
  perform app.require_finance(v.company_id, case p_kind when 'bill' then 'purchases.post' else 'sales.post' end);
  if exists (select from public.ledgra_journal_entries where id = v.journal_entry_id and source_type = 'bank_txn') then
    raise exception 'This was paid by a line of the bank. Take that line back under Transactions, and the payment goes with it.'
      using errcode = 'PT409';
  elsif v.payment_run_id is not null then
    raise exception 'This was paid in a payment run. Void the run instead.' using errcode = 'PT409';
  end if;
  d := app.take_document(p_kind, v.document_id);
  if v.journal_entry_id is not null then perform app.reverse_entry(v.journal_entry_id, null, p_reason); end if;
  if p_kind = 'bill' then delete from public.ledgra_bill_payments where id = p_payment_id;
  else delete from public.ledgra_invoice_payments where id = p_payment_id; end if;
  perform app.settle(p_kind, v.document_id);
  perform app.even_out(d, app.control_account(p_kind, d), v.journal_entry_id, (d ->> 'amount_paid')::numeric,
    (app.document_row(p_kind, v.document_id) ->> 'amount_paid')::numeric);
end $$;

select app.offer('public.ledgra_delete_payment(text,uuid,text)', 'authenticated');

create or replace function app.seal_of(p_report_id uuid) returns text language sql stable security definer set search_path = '' as $$
  select case
    when r.sealed_at is null or r.sealed_at = s.signed_off_at and r.difference = r.closing_balance - r.ledger_balance
      and r.ledger_balance = r.opening_balance + (
        select coalesce(sum(app.signed_sum(t.txn_type, t.amount)), 0) from public.ledgra_bank_transactions t
        where t.reconciliation_report_id = r.id and t.status <> 'excluded')
    then d.digest
    else encode(sha256(convert_to(concat_ws('|', d.digest, r.ledger_balance, r.difference, r.sealed_at, s.signed_off_at), 'utf8')), 'hex')
  end
  from public.ledgra_reconciliation_reports r
  left join public.ledgra_reconciliation_signoffs s on s.report_id = r.id and s.revoked_at is null
  cross join lateral (
    select encode(sha256(convert_to(jsonb_build_object(
      'report', jsonb_build_array(r.id, r.bank_account_id, r.period_start, r.period_end, trim_scale(r.opening_balance),
        trim_scale(r.closing_balance), r.report_number),
      'signed', case when s.id is not null then jsonb_build_array(s.id, s.signature_name, s.notes, s.statement_file_sha256) end,
      'lines', (select jsonb_agg(jsonb_build_array(t.id, t.date, trim_scale(t.amount), t.txn_type, t.description, t.reference, t.status,
          t.journal_entry_id) order by t.date, t.id)
        from public.ledgra_bank_transactions t where t.reconciliation_report_id = r.id))::text, 'utf8')), 'hex') as digest
  ) d
  where r.id = p_report_id
$$;

create or replace function public.inkseal_read_ceremony(p_entry jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_signer public.inkseal_signers;
  v_document public.inkseal_documents;
  v_step text;
  v_sender jsonb;
  v_signed_file text;
begin
  select * into v from app.enter_ceremony(p_entry);
  v_signer := v.signer;
  v_document := v.document;
  v_sender := (
    select jsonb_build_object(
      'name', (select coalesce(display_name, email) from public.profiles
        where user_id = coalesce(v_document.owner_id, v_document.created_by)),
      'company', coalesce(nullif(b.company_name, ''), w.name),
      -- From the backend's own root on: people outside reach it by another name.
      'logo_url', case when b.signing_show_branding then
        regexp_replace(b.logo_url, '^https?://[^/]+(?=/storage/v1/object/public/branding/)', '') end,
      'color', b.primary_color, 'welcome', nullif(b.signing_page_message, ''),
      'look', case when b.workspace_id is not null then jsonb_build_object(
        'theme', b.signing_page_theme, 'title', nullif(b.signing_page_title, ''), 'background', nullif(b.signing_page_bg, ''),
        'button', nullif(b.signing_button_text, ''), 'has_progress', b.signing_show_progress, 'has_company', b.signing_show_branding,
        'accent', b.accent_color, 'font', b.font_family, 'radius', b.border_radius, 'is_powered', b.show_powered_by) end)
    from public.workspaces w left join public.inkseal_branding b on b.workspace_id = w.id
    where w.id = v_document.workspace_id);
  if v.missing <> '{}' then
    return jsonb_build_object('missing', v.missing, 'sender', v_sender,
      'email_hint', regexp_replace(v_signer.email, '^(.)[^@]*', '\1•••'));
  end if;

  v_step := app.ceremony_step(v_signer, v_document);
  if v_step = 'draft' then
    raise exception 'This agreement is not open for signing yet.' using errcode = 'PT409', detail = 'draft';
  elsif v_step = 'unopened' then
    -- Sent, but the backend has not read its file yet: it does so now, and asks again.
    return jsonb_build_object('unopened', v_document.id);
  end if;
  if v_step = 'open' then
    if v_signer.viewed_at is null then
      update public.inkseal_signers set viewed_at = now() where id = v_signer.id;
      perform app.note_agreement(v_document.id, v_signer.id, 'viewed', p_entry, jsonb_build_object('identity', v.proof));
    end if;
    insert into public.inkseal_signer_events (document_id, signer_id, event_type, ip_address)
    select v_document.id, v_signer.id, 'link_clicked', p_entry ->> 'ip'
    where not exists (
      select from public.inkseal_signer_events
      where signer_id = v_signer.id and event_type = 'link_clicked' and created_at > now() - interval '10 minutes');
  end if;
  if v_document.status = 'completed' then
    v_signed_file := split_part(split_part(v_document.signed_file_url, '/inkseal-documents/', 2), '?', 1);
  end if;
  return jsonb_build_object(
    'step', v_step, 'sender', v_sender,
    'form', app.shown_form(v_document.id, v_signer.id),
    'agreement', jsonb_build_object(
      'id', v_document.id, 'title', v_document.title, 'message', v_document.message,
      'page_count', v_document.page_count, 'expires_at', v_document.expires_at,
      'completed_at', v_document.completed_at,
      'file', case when v_step in ('open', 'waiting', 'signed', 'copy', 'completed') then
        split_part(split_part(v_document.file_url, '/inkseal-documents/', 2), '?', 1) end,
      'signed_file', v_signed_file,
      'sha256', (select sha256 from public.inkseal_file_digests
        where document_id = v_document.id and kind = 'original' order by created_at limit 1),
      'signed_sha256', (select sha256 from public.inkseal_file_digests
        where document_id = v_document.id and path = v_signed_file)),
    'signer', jsonb_build_object('id', v_signer.id, 'name', v_signer.name, 'email', v_signer.email,
      'role', v_signer.role, 'signed_at', v_signer.signed_at, 'has_consented', v_signer.consented_at is not null),
    'fields', (select coalesce(jsonb_agg(to_jsonb(f) - array['created_at', 'updated_at']
        order by f.page_number, f.y, f.x, f.id), '[]')
      from public.inkseal_fields f where f.document_id = v_document.id and f.signer_id = v_signer.id),
    'filled', (select coalesce(jsonb_agg(jsonb_build_object('id', f.id, 'field_type', f.field_type,
        'page_number', f.page_number, 'x', f.x, 'y', f.y, 'width', f.width, 'height', f.height,
        'font_size', f.font_size, 'value', f.value)), '[]')
      from public.inkseal_fields f
      where f.document_id = v_document.id and f.signer_id is distinct from v_signer.id and trim(f.value) <> ''),
    'watermarks', (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'text', text, 'opacity', opacity,
        'rotation', rotation, 'font_size', font_size, 'color', color, 'position', position) order by created_at, id), '[]')
      from public.inkseal_watermarks where document_id = v_document.id and enabled));
end $$;

select app.offer('public.inkseal_read_ceremony(jsonb)', 'service_role');

create or replace function public.inkseal_sign(p_entry jsonb, p_values jsonb, p_signature text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_signer public.inkseal_signers;
  v_document public.inkseal_documents;
  v_field public.inkseal_fields;
  v_value text;
  v_in_person boolean := p_entry ? 'in_person';
  v_is_last boolean;
begin
  select * into v from app.act_in_ceremony(p_entry);
  v_signer := v.signer;
  v_document := v.document;
  if p_entry ->> 'form' <> app.shown_form(v_document.id, v_signer.id) then
    raise exception 'The sender has changed this agreement meanwhile. Open your link again and look at it once more.'
      using errcode = 'PT409', detail = 'changed';
  elsif v_signer.consented_at is null then
    raise exception 'Agree to sign electronically first.' using errcode = 'PT409', detail = 'no_consent';
  end if;
  if exists (
    select from jsonb_object_keys(p_values) k
    where not exists (select from public.inkseal_fields where id::text = k and signer_id = v_signer.id)
  ) then
    raise exception 'This field is not yours to fill.' using errcode = 'PT403', detail = 'wrong_field';
  end if;
  if coalesce(p_signature, '') !~ '^data:image/(png|jpeg);base64,[A-Za-z0-9+/=]+$' or length(p_signature) > 700000 then
    raise exception 'Your signature is missing.' using errcode = 'PT422', detail = 'no_signature';
  end if;

  for v_field in
    select * from public.inkseal_fields where document_id = v_document.id and signer_id = v_signer.id
    order by page_number, y, x, id
  loop
    -- A field that the signer's page didn't have stays empty, whatever its default says.
    v_value := app.checked_value(v_field, p_values ->> v_field.id::text, p_entry ->> 'day');
    if v_value is null and v_field.required then
      raise exception '"%" on page % is still empty.', coalesce(nullif(v_field.label, ''), v_field.field_type), v_field.page_number
        using errcode = 'PT422', detail = 'missing_field';
    end if;
    update public.inkseal_fields set value = v_value, filled_at = case when v_value is not null then now() end
    where id = v_field.id;
    if v_value is not null then
      insert into public.inkseal_signer_events (document_id, signer_id, event_type, ip_address, metadata)
      values (v_document.id, v_signer.id, 'field_filled', p_entry ->> 'ip',
        jsonb_build_object('field_label', coalesce(nullif(v_field.label, ''), v_field.field_type)));
    end if;
  end loop;

  if p_entry ? 'seconds' then
    insert into public.inkseal_signer_events (document_id, signer_id, event_type, ip_address, metadata)
    values (v_document.id, v_signer.id, 'time_on_page', p_entry ->> 'ip', jsonb_build_object('seconds', p_entry -> 'seconds'));
  end if;
  insert into public.inkseal_signatures (signer_id, document_id, picture) values (v_signer.id, v_document.id, p_signature);
  update public.inkseal_signers set status = case when v_in_person then 'completed' else 'signed' end, signed_at = now()
  where id = v_signer.id;
  perform app.note_agreement(v_document.id, v_signer.id, case when v_in_person then 'signed_in_person' else 'signed' end,
    p_entry, jsonb_build_object('signer_name', v_signer.name, 'email', v_signer.email, 'identity', v.proof));

  v_is_last := not exists (
    select from public.inkseal_signers where document_id = v_document.id and role <> 'cc'
      and status not in ('signed', 'completed'));
  update public.inkseal_documents set status = case when v_is_last then 'completed' else 'in_progress' end,
    completed_at = case when v_is_last then now() end
  where id = v_document.id;
  if v_in_person then perform app.advance_session((p_entry ->> 'in_person')::uuid); end if;

  if v_is_last then
    perform app.note_agreement(v_document.id, null, case when v_in_person then 'completed_in_person' else 'completed' end,
      '{}', jsonb_build_object('total_signers', (
        select count(*) from public.inkseal_signers where document_id = v_document.id and role <> 'cc')));
    perform app.tell_owner(v_document, 'completed', 'Everyone has signed');
    perform public.schedule_work('inkseal-seal', jsonb_build_object('document_id', v_document.id), now(), v_document.id::text);
  else
    perform app.tell_owner(v_document, 'signed', v_signer.name || ' has signed');
    if v_document.signing_order = 'sequential' then
      perform public.schedule_work('inkseal-next-signer', jsonb_build_object('document_id', v_document.id), now(),
        v_signer.id::text);
    end if;
  end if;
  return jsonb_build_object('is_completed', v_is_last);
end $$;

select app.offer('public.inkseal_sign(jsonb,jsonb,text)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
