-- Which stored files are open to whom, which documents an entry belongs to, and which account a posting uses are
-- rows: an app that begins to store files or to post adds its own.

create table app.file_folders (
  folder text primary key check (folder ~ '^[a-z]+(/[a-z-]+)*$'),
  rule text not null,
  reader text not null,
  writer text not null
);

create table app.entry_documents (
  rule text primary key,
  place integer generated always as identity
);

-- The accounts that postings use when nothing names another, by purpose. Each stands under its code in every
-- starter chart. Where a company chooses another by its code, "setting" says where that stands.
create table app.default_accounts (
  purpose text primary key,
  code text not null,
  setting text[]
);
insert into app.default_accounts (purpose, code, setting) values
  ('sales', '4000', null),
  ('output_tax', '2200', null),
  ('input_tax', '1410', null),
  ('receivables', '1200', null),
  ('customer_credits', '2400', null),
  ('payables', '2000', null),
  ('supplier_credits', '1250', null),
  ('purchases', '5100', null),
  ('employee_reimbursements', '2300', null),
  ('inventory', '1300', null),
  ('inventory_in_transit', '1310', null),
  ('goods_not_billed', '2050', null),
  ('cost_of_goods', '5000', null),
  ('price_variance', '5200', null),
  ('shrinkage', '5300', null),
  ('write_off', '5310', null),
  ('gain', '4900', null),
  ('revaluation', '5320', null),
  ('opening_balance_equity', '3800', null),
  ('wages', '6100', null),
  ('employer_contributions', '6110', null),
  ('payroll_taxes', '2310', null),
  ('net_pay', '2310', null),
  ('clearing', '1090', '{banking,default_clearing_account}'),
  ('bank_fees', '6800', '{banking,default_fee_account}'),
  ('interest_income', '7100', '{banking,default_interest_income_account}'),
  ('interest_expense', '8100', '{banking,default_interest_expense_account}'),
  ('rounding', '8900', '{accounting_policy,rounding_account}'),
  ('retained_earnings', '3900', '{accounting_policy,retained_earnings_account}'),
  ('realized_gain', '7300', '{fx,realized_gain_account}'),
  ('realized_loss', '8300', '{fx,realized_loss_account}'),
  ('unrealized_gain', '7310', '{fx,unrealized_gain_account}'),
  ('unrealized_loss', '8310', '{fx,unrealized_loss_account}');

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.may_use_equity_files(text[],boolean);

drop function app.may_use_finance_files(text[]);

drop function may_use_note_files(text[],boolean);

drop function app.may_use_entry_files(text[],boolean);

drop function app.default_account_codes();

create or replace function public.may_use_files(p_paths text[], p_write boolean default false) returns boolean
language plpgsql stable security definer set search_path = '' as $$
declare
  v record;
  v_is_open boolean;
begin
  for v in
    select f.rule, case when p_write then f.writer else f.reader end as least, array_agg(path) as paths,
      array_agg(split_part(path, '/', 1)) as workspaces
    from unnest(p_paths) path
    left join lateral (
      select * from app.file_folders where starts_with(path, split_part(path, '/', 1) || '/' || folder || '/')
      order by length(folder) desc limit 1) f on true
    group by 1, 2
  loop
    if v.rule is null or not v.workspaces <@ app.my_workspaces(v.least)::text[] then return false; end if;
    execute format('select %s($1, $2)', v.rule) into v_is_open using v.paths, p_write;
    if v_is_open is not true then return false; end if;
  end loop;
  return true;
end $$;

select app.offer('public.may_use_files(text[],boolean)', 'authenticated');

create or replace function app.open_folder(p_folder text, p_rule text, p_reader text default 'viewer', p_writer text default 'editor')
returns void language plpgsql set search_path = '' as $$
begin
  -- A rule that isn't there would close the folder without a word.
  perform format('%s(text[],boolean)', p_rule)::regprocedure;
  insert into app.file_folders (folder, rule, reader, writer) values (p_folder, p_rule, p_reader, p_writer);
end $$;

create or replace function app.default_account(p_company_id uuid, p_purpose text) returns uuid
language plpgsql stable security definer set search_path = '' as $$
declare
  v app.default_accounts;
  v_settings jsonb;
  v_code text;
begin
  select * into v from app.default_accounts where purpose = p_purpose;
  if v.purpose is null then raise exception 'There is no default account for "%".', p_purpose; end if;
  select settings into v_settings from public.ledgra_companies where id = p_company_id;
  v_code := coalesce(nullif(trim(v_settings #>> v.setting), ''), v.code);
  return (
    select id from public.ledgra_accounts
    where company_id = p_company_id and is_active
      and (id::text = v_settings #>> array['default_accounts', p_purpose] or lower(trim(code)) = lower(v_code))
    order by id::text = v_settings #>> array['default_accounts', p_purpose] desc nulls last limit 1);
end $$;

create or replace function app.bank_document_of(p_entry_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select 'the match of a bank line' from public.ledgra_journal_entries
  where id = p_entry_id and source_type = 'bank_txn' and source_step = 'difference'
  union all select case e.source_type when 'bank_transfer' then 'a transfer between bank accounts' else 'a line of the bank' end
  from public.ledgra_journal_entries e join public.ledgra_bank_transactions t on t.journal_entry_id = e.id
  where e.id = p_entry_id and e.source_type in ('bank_txn', 'bank_transfer')
  limit 1
$$;

create or replace function app.may_use_company_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path where not exists (
      select from public.ledgra_companies c
      where c.workspace_id::text = split_part(path, '/', 1) and c.id::text = split_part(path, '/', 4)
        and c.id = any (app.my_finance_companies()) and (not p_write or public.ledgra_user_role(c.id) <> 'ledgra_viewer')))
$$;

create or replace function app.trade_document_of(p_entry_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select 'invoice ' || invoice_number from public.ledgra_invoices where journal_entry_id = p_entry_id
  union all select 'bill ' || bill_number from public.ledgra_bills where journal_entry_id = p_entry_id
  union all select 'credit note ' || credit_number from public.ledgra_credit_notes where journal_entry_id = p_entry_id
  union all select 'retainer ' || retainer_number from public.ledgra_retainers where journal_entry_id = p_entry_id
  union all select 'vendor credit ' || credit_number from public.ledgra_vendor_credits where journal_entry_id = p_entry_id
  union all select 'a payment' from public.ledgra_invoice_payments where journal_entry_id = p_entry_id
  union all select 'a payment' from public.ledgra_bill_payments where journal_entry_id = p_entry_id
  union all select 'the use of a credit' from public.ledgra_credit_uses where journal_entry_id = p_entry_id
  union all select 'a movement of stock' from public.ledgra_stock_movements where journal_entry_id = p_entry_id
  union all select 'return ' || r.rma_number
  from public.ledgra_journal_entries e join public.ledgra_sales_returns r on r.id = e.source_id
  where e.id = p_entry_id and e.source_type = 'sales_return' and e.source_step = 'refunded' and r.status = 'refunded'
  union all select 'a landed cost' from public.ledgra_landed_costs where journal_entry_id = p_entry_id
  limit 1
$$;

create or replace function app.may_use_receipts(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path
    cross join lateral (select string_to_array(path, '/') as parts, substr(path, length(split_part(path, '/', 1)) + length('/fiscora/') + 1) as key) p
    where not exists (
      select from public.ledgra_companies c
      where c.id::text = parts[4] and c.workspace_id::text = parts[1] and case
        when p_write then parts[5] = auth.uid()::text and c.id = any (app.my_finance_companies('expenses.edit')) and not exists (
          select from public.ledgra_expenses e where e.receipt_url = key and e.status in ('approved', 'reimbursed'))
        else parts[5] = auth.uid()::text and c.id = any (app.my_finance_companies('expenses.view'))
          or c.id = any (app.my_finance_companies('purchases.view')) or c.id = any (app.my_finance_companies('expenses.approve'))
          or exists (select from public.ledgra_expenses e where e.receipt_url = key and e.id = any (app.my_documents_to_approve())) end))
$$;

create or replace function app.expense_document_of(p_entry_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select 'an approved expense' from public.ledgra_expenses where journal_entry_id = p_entry_id
  union all select 'reimbursement run ' || r.run_number
  from public.ledgra_journal_entries e join public.ledgra_reimbursement_runs r on r.id = e.source_id
  where e.id = p_entry_id and e.source_type = 'reimbursement_run' and r.status <> 'cancelled'
  limit 1
$$;

create or replace function app.may_use_journal_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path where not exists (
      select from public.ledgra_journal_entries e join public.ledgra_companies c on c.id = e.company_id
      where e.id::text = split_part(path, '/', 4) and c.workspace_id::text = split_part(path, '/', 1)
        and c.id = any (app.my_finance_companies(case when p_write then 'accounting.edit' else 'accounting.view' end))))
$$;

create or replace function app.standing_document(p_entry_id uuid) returns text
language plpgsql stable security definer set search_path = '' as $$
declare
  v_rule text;
  v_document text;
begin
  for v_rule in select rule from app.entry_documents order by place loop
    execute format('select %s($1)', v_rule) into v_document using p_entry_id;
    exit when v_document is not null;
  end loop;
  return v_document;
end $$;

create or replace function app.may_use_loan_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path where not exists (
      select from public.ledgra_loan_applications a
      where a.id::text = split_part(path, '/', 4) and a.workspace_id::text = split_part(path, '/', 1)
        and a.workspace_id <> all (app.my_reduced_workspaces()) and case
          when p_write then a.created_by = auth.uid() and a.status in ('draft', 'additional_info', 'withdrawn')
          else a.created_by = auth.uid()
            or a.status <> 'draft' and (a.assignee_id = auth.uid() or a.workspace_id = any (app.my_workspaces('admin'))) end))
$$;

create or replace function app.pay_run_of(p_entry_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select 'pay run ' || run_number from public.ledgra_pay_runs where p_entry_id in (journal_entry_id, payment_entry_id) limit 1
$$;

create or replace function app.may_use_reconciliation_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not p_write and not exists (
    select from unnest(p_paths) path where not exists (
      select from public.ledgra_reconciliation_reports r join public.ledgra_companies c on c.id = r.company_id
      where r.id::text = split_part(path, '/', 4) and c.workspace_id::text = split_part(path, '/', 1)
        and c.id = any (app.my_finance_companies('banking.view'))))
$$;

create or replace function app.may_use_statement_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path where not exists (
      select from public.ledgra_companies c
      where c.id::text = split_part(path, '/', 4) and c.workspace_id::text = split_part(path, '/', 1)
        and c.id = any (app.my_finance_companies(case when p_write then 'banking.edit' else 'banking.view' end)))
      or p_write and exists (select from public.ledgra_reconciliation_signoffs where statement_file_s3_key = path))
$$;

create or replace function app.hold_files() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- Whoever writes a document names its files. A name alone gives no right to a file of someone else's page.
  insert into app.page_files (path, page_id)
  select path, new.id from app.files_in(new.content_tiptap) path
  where split_part(path, '/', 1) = new.workspace_id::text
    and not exists (select from app.page_files h where h.path = path.path and h.page_id = new.id)
    and (auth.uid() is null or app.may_use_note_files(array[path]))
  on conflict do nothing;
  return null;
end $$;

create or replace function app.may_use_note_files(p_paths text[], p_write boolean default false) returns boolean
language sql stable security definer set search_path = '' as $$
  with files as (
    select path, case when path like '%/jotwell/tables/%' then app.as_id(split_part(path, '/', 4)) end as database_id
    from unnest(p_paths) path
  ), held as (
    select f.path, app.reads_page(h.page_id) as is_open, true as is_kept
    from files f join app.page_files h using (path)
    union all
    select f.path, d.workspace_id = any (app.my_workspaces()), true
    from files f join app.document_files h using (path) join public.scrivana_documents d on d.id = h.document_id
    union all
    select f.path, app.reads_page(d.page_id), false from files f join public.databases d on d.id = f.database_id
  )
  select not exists (
    select from held group by path having not coalesce(bool_or(is_open), false) or p_write and bool_or(is_kept))
$$;

create or replace function app.hold_document_files() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- Whoever writes a document names its files. A name alone gives no right to a file of someone else's page,
  -- or of another workspace.
  insert into app.document_files (path, document_id)
  select path, new.id from app.files_in(new.content) path
  where split_part(path, '/', 1) = new.workspace_id::text
    and not exists (select from app.document_files h where h.document_id = new.id and h.path = path.path)
    and (auth.uid() is null or app.may_use_note_files(array[path]))
  on conflict do nothing;
  return null;
end $$;

create or replace function app.may_use_equity_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  with files as (
    select path, split_part(path, '/', 1) as workspace, split_part(path, '/', 3) as folder from unnest(p_paths) path
  ), companies as (
    select id::text, workspace_id::text, id = any ((select app.my_companies('records', p_write))::uuid[]) as is_open
    from public.sharewick_companies where workspace_id::text in (select workspace from files)
  )
  select not exists (
    select from files f join companies c on c.workspace_id = f.workspace
    where not c.is_open and (f.folder = c.id or f.folder not in (select id from companies))
  ) and not (p_write and exists (
    select from files f join public.sharewick_documents d on d.company_id::text = f.folder
    where split_part(split_part(d.file_url, '?', 1), f.workspace || '/sharewick/', 2)
      = substr(f.path, length(f.workspace) + 12)
  ))
$$;

revoke all on function app.may_use_equity_files(text[],boolean) from public, anon, authenticated, service_role;

create or replace function app.expense_posting_of(p_entry_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select 'an expense posting of the cap table' from public.sharewick_journal_postings where journal_entry_id = p_entry_id limit 1
$$;
set check_function_bodies = on;
-- End of the functions.

select app.open_folder('sharewick', 'app.may_use_equity_files');
select app.open_folder('editor', 'app.may_use_note_files');
select app.open_folder('jotwell', 'app.may_use_note_files');
select app.open_folder('fiscora/companies', 'app.may_use_company_files');
select app.open_folder('fiscora/journals', 'app.may_use_journal_files');
select app.open_folder('fiscora/bank-statements', 'app.may_use_statement_files');
select app.open_folder('fiscora/reconciliations', 'app.may_use_reconciliation_files');
select app.open_folder('fiscora/loans', 'app.may_use_loan_files');
-- Whoever hands in expenses needs no other place in the workspace than that.
select app.open_folder('fiscora/receipts', 'app.may_use_receipts', 'guest', 'guest');

insert into app.entry_documents (rule) values
  ('app.bank_document_of'), ('app.trade_document_of'), ('app.pay_run_of'), ('app.expense_document_of'), ('app.expense_posting_of');
