-- What came and went on each bank account, in its own currency, counted back from what it holds today.
create or replace function public.ledgra_bank_summary(p_company_id uuid, p_from date default null, p_to date default null) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    select coalesce(jsonb_agg(jsonb_build_object('id', id, 'name', account_name, 'institution', nullif(trim(institution_name), ''),
      'currency', currency, 'opening', closing - money_in + money_out, 'moneyIn', money_in, 'moneyOut', money_out,
      'net', money_in - money_out, 'closing', closing) order by lower(account_name), id), '[]')
    from (
      select b.*, round(coalesce(t.money_in, 0), n) as money_in, round(coalesce(t.money_out, 0), n) as money_out,
        round(b.balance - coalesce(t.later, 0), n) as closing
      from public.ledgra_bank_accounts b
      cross join lateral (select app.booked_digits(b.currency) as n) d
      left join (
        select bank_account_id,
          sum(amount) filter (where txn_type = 'credit' and (p_to is null or date <= p_to)) as money_in,
          sum(amount) filter (where txn_type <> 'credit' and (p_to is null or date <= p_to)) as money_out,
          sum(case txn_type when 'credit' then amount else -amount end) filter (where date > p_to) as later
        from public.ledgra_bank_transactions
        where company_id = p_company_id and status <> 'excluded' and (p_from is null or date >= p_from) group by 1
      ) t on t.bank_account_id = b.id
      where b.company_id = p_company_id) accounts);
end $$;
select app.offer('public.ledgra_bank_summary(uuid,date,date)', 'authenticated');

-- Two bank accounts on one ledger account couldn't be told apart in the books.
create or replace function app.guard_bank_ledger_account() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_name text;
begin
  select account_name into v_name from public.ledgra_bank_accounts
  where company_id = new.company_id and account_id = new.account_id and id <> new.id limit 1;
  if v_name is not null then
    raise exception '"%" is kept on this ledger account already. Choose another one.', v_name using errcode = '23514';
  end if;
  return new;
end $$;

-- Its lines and their entries are amounts of one currency on one ledger account.
create or replace function app.keep_bank_account() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.currency <> old.currency and exists (select from public.ledgra_bank_transactions where bank_account_id = new.id) then
    raise exception 'This account has lines in %. Add another account for %.', old.currency, new.currency using errcode = 'PT409';
  elsif new.account_id <> old.account_id
    and exists (select from public.ledgra_bank_transactions where bank_account_id = new.id and journal_entry_id is not null)
  then
    raise exception 'Lines of this account are posted to its ledger account, so it stays.' using errcode = 'PT409';
  end if;
  return new;
end $$;

-- A window that was left open knows the pay run as it was. What it makes for the bank or for people says what
-- was approved, or isn't made.
create or replace function app.guard_pay_paper() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v constant jsonb := to_jsonb(new);
  r public.ledgra_pay_runs;
begin
  -- The row rules refuse everyone else, who learns nothing about the pay run here.
  if not new.company_id = any (app.my_finance_companies('payroll.edit')) then return new; end if;
  select * into r from public.ledgra_pay_runs where id = new.pay_run_id and company_id = new.company_id for share;
  if r.status = 'draft' or (v ->> 'total_amount')::numeric <> r.net_total or v ? 'pay_run_line_id' and not exists (
    select from public.ledgra_pay_run_lines
    where id = (v ->> 'pay_run_line_id')::uuid and pay_run_id = r.id and employee_id = v ->> 'employee_id')
  then
    raise exception 'Someone has changed this pay run since you opened it. Look at it again.' using errcode = 'PT409';
  end if;
  return new;
end $$;

-- What a contact pays of open invoices, or is paid of open bills, all with one entry. What is more than that is
-- kept as their credit where the caller asked for it, and refused otherwise.
create or replace function app.settle_with_bank_line(v public.ledgra_bank_transactions, b public.ledgra_bank_accounts, p_kind text, p_contact_id uuid, p_entry jsonb)
returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v_name text;
  v_step constant text := case p_kind when 'invoice' then 'customer_paid' else 'supplier_paid' end;
  v_clearing uuid;
  v_open uuid[];
  v_due numeric;
  v_rest numeric := 0;
  v_left numeric;
  v_part numeric;
  v_parts jsonb := '[]';
  v_payments jsonb := '[]';
  v_entry uuid;
  v_id uuid;
  d jsonb;
begin
  perform app.require_finance(v.company_id, case p_kind when 'invoice' then 'sales.post' else 'purchases.post' end);
  if p_contact_id is null then
    raise exception 'Choose the contact whose % this pays.', p_kind || 's' using errcode = '23514';
  end if;
  select name into v_name from public.ledgra_contacts where id = p_contact_id and company_id = v.company_id;
  select coalesce(array_agg(id order by place), '{}'), coalesce(sum(amount_due), 0) into v_open, v_due
  from app.open_documents(v, b.currency, p_kind, p_contact_id);
  if v.amount > v_due + 0.01 then
    if coalesce(current_setting('app.keeps_credit', true), '') <> 'on' then
      raise exception '% has open %s of % %, and this line is %. Record what is missing first, or keep the rest as their credit.',
        v_name, p_kind, to_char(v_due, 'FM999999999999990.00'), b.currency, to_char(v.amount, 'FM999999999999990.00')
        using errcode = '23514', detail = 'more_than_owed';
    end if;
    v_rest := v.amount - v_due;
    v_clearing := app.clearing_for_rest(v.company_id);
  end if;
  v_left := v.amount - v_rest;
  foreach v_id in array v_open loop
    exit when v_left <= 0;
    d := app.take_document(p_kind, v_id);
    -- A cent more than is owed goes with the last of them.
    v_part := case when v_left <= (d ->> 'amount_due')::numeric or v_id = v_open[cardinality(v_open)] then v_left else (d ->> 'amount_due')::numeric end;
    v_parts := v_parts || app.payment_parts(p_kind, d, v_part);
    v_payments := v_payments || jsonb_build_object('document_id', v_id, 'amount', v_part);
    v_left := v_left - v_part;
  end loop;
  if v_rest > 0 then
    v_parts := v_parts || app.part(v_step, 'money', -v_rest, jsonb_build_object('account_id', v_clearing));
  end if;
  v_entry := app.post_parts(v.company_id, p_entry || jsonb_build_object('contact_id', p_contact_id),
    v_parts || app.part(v_step, 'money', v.amount, jsonb_build_object('account_id', b.account_id)));
  for d in select * from jsonb_array_elements(v_payments) loop
    perform app.write_row('ledgra_' || p_kind || '_payments', jsonb_build_object('company_id', v.company_id,
      p_kind || '_id', d -> 'document_id', 'amount', d -> 'amount', 'payment_date', v.date, 'payment_method', 'bank_transfer',
      'reference', v.reference, 'notes', nullif(v.description, ''), 'account_id', b.account_id,
      'exchange_rate', p_entry -> 'exchange_rate', 'journal_entry_id', v_entry));
    perform app.settle(p_kind, (d ->> 'document_id')::uuid);
  end loop;
  if v_rest > 0 then
    perform app.keep_rest(v.company_id, p_kind, p_contact_id, v_rest, v.date, b.currency, (p_entry ->> 'exchange_rate')::numeric, v_clearing,
      jsonb_build_object('bank_line_id', v.id));
  end if;
  return v_entry;
end $$;

-- Money may have gone through the ledger account before anyone added the bank account. Without its lines, the
-- statement's would be posted a second time.
create or replace function app.write_past_bank_lines() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_ids constant uuid[] := (select array_agg(distinct e.id) from public.ledgra_journal_lines l
    join public.ledgra_journal_entries e on e.id = l.journal_entry_id
    where l.company_id = new.company_id and l.account_id = new.account_id and e.is_posted and e.reversal_id is null);
  v_id uuid;
begin
  if v_ids is null then return null; end if;
  begin
    perform app.write_entry_lines(v_ids, false, new.id);
  exception when check_violation then
    -- A day without an exchange rate keeps no other day's lines out.
    foreach v_id in array v_ids loop
      begin
        perform app.write_entry_lines(array[v_id], false, new.id);
      exception when check_violation then null;
      end;
    end loop;
  end;
  return null;
end $$;

-- Brings a bank's statement in, whole or not at all, and keeps what the file said.
--
-- p_lines: in the order in which things happened, as for app.add_bank_lines and with value_date and balance.
-- p_statement: file_name, account_holder, account_number, currency; and closing_balance where the file's
--   running balances agree with its amounts.
create or replace function public.ledgra_import_bank_lines(p_bank_account_id uuid, p_lines jsonb, p_statement jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  b public.ledgra_bank_accounts;
  v_lines jsonb;
  v_added int;
  v_id uuid;
  v_first date;
  v_last date;
begin
  select * into b from public.ledgra_bank_accounts where id = p_bank_account_id;
  perform app.require_finance(b.company_id, 'banking.edit');
  if jsonb_array_length(p_lines) not between 1 and 20000 then
    raise exception 'A statement has 1 to 20,000 lines. Split a longer one.' using errcode = '22023';
  end if;
  v_lines := app.add_bank_lines(b.id, p_lines);
  v_added := jsonb_array_length(v_lines -> 'added');
  insert into public.ledgra_bank_statements (company_id, bank_account_id, file_name, account_holder, account_number, currency, line_count, added_count)
  values (b.company_id, b.id, coalesce(p_statement ->> 'file_name', 'Statement'), nullif(p_statement ->> 'account_holder', ''),
    nullif(p_statement ->> 'account_number', ''), coalesce(nullif(p_statement ->> 'currency', ''), b.currency), jsonb_array_length(p_lines), v_added)
  returning id into v_id;
  insert into public.ledgra_bank_statement_lines (company_id, statement_id, line_number, date, value_date, reference_number, description, amount, balance)
  select b.company_id, v_id, n, l.date, l.value_date, nullif(trim(l.reference), ''), nullif(trim(l.description), ''),
    case l.txn_type when 'credit' then l.amount else -l.amount end, l.balance
  from jsonb_array_elements(p_lines) with ordinality x (line, n)
  cross join lateral jsonb_to_record(x.line) l (date date, value_date date, reference text, description text, amount numeric, txn_type text, balance numeric);
  update public.ledgra_bank_accounts set statement_inverted = (p_statement ->> 'inverted')::boolean
  where id = b.id and p_statement ? 'inverted' and statement_inverted is distinct from (p_statement ->> 'inverted')::boolean;
  if p_statement ->> 'closing_balance' is not null then
    select max((line ->> 'date')::date) into v_last from jsonb_array_elements(p_lines) line;
    select min(date) into v_first from public.ledgra_bank_transactions where bank_account_id = b.id and not from_books;
    -- The bank doesn't know yet what the books alone tell of since its first line.
    update public.ledgra_bank_accounts set balance = (p_statement ->> 'closing_balance')::numeric + coalesce((
      select sum(case txn_type when 'credit' then amount else -amount end) from public.ledgra_bank_transactions
      where bank_account_id = b.id and status <> 'excluded' and not is_taken_back and (date > v_last or from_books and date >= v_first)), 0)
    where id = b.id;
  end if;
  return v_lines || jsonb_build_object('statement_id', v_id, 'known', jsonb_array_length(p_lines) - v_added - jsonb_array_length(v_lines -> 'sealed'));
end $$;
select app.offer('public.ledgra_import_bank_lines(uuid,jsonb,jsonb)', 'authenticated');

-- A seal holds the postings of its ledger account, so the bank account stays on it.
create or replace function app.keep_sealed_account() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.ledgra_reconciliation_reports where bank_account_id = new.id and status = 'signed_off') then
    raise exception 'Months of this account are reconciled and sealed, so its ledger account stays.' using errcode = 'PT409';
  end if;
  return new;
end $$;

-- Posts what a bank account held when its books began, once. No bank will tell of it, so it makes no line there.
create or replace function public.ledgra_post_bank_opening(p_bank_account_id uuid, p_date date, p_amount numeric) returns void
language plpgsql security definer set search_path = '' as $$
declare
  b public.ledgra_bank_accounts;
  v_base text;
begin
  select * into b from public.ledgra_bank_accounts where id = p_bank_account_id;
  perform app.require_finance(b.company_id, 'accounting.post');
  perform app.lock_books(b.company_id);
  select base_currency into v_base from public.ledgra_companies where id = b.company_id;
  if coalesce(p_amount, 0) = 0 then
    raise exception 'An account that held nothing needs no opening balance.' using errcode = '23514';
  elsif app.entry_of(b.company_id, 'bank_opening', b.id) is not null then
    raise exception 'The opening balance of % is in the books already.', b.account_name using errcode = 'PT409';
  end if;
  perform app.post_entry(b.company_id, jsonb_build_object('date', p_date, 'description', 'Opening balance of ' || b.account_name,
      'source_type', 'bank_opening', 'source_id', b.id, 'currency', b.currency,
      'exchange_rate', case when b.currency <> v_base then app.known_rate(b.company_id, b.currency, p_date) end),
    jsonb_build_array(
      jsonb_build_object('account_id', b.account_id, case when p_amount > 0 then 'debit' else 'credit' end, abs(p_amount)),
      jsonb_build_object('account_id', app.default_account(b.company_id, 'opening_balance_equity'),
        case when p_amount > 0 then 'credit' else 'debit' end, abs(p_amount))));
  -- It is where the account began, unless someone entered what it holds: then its lines alone don't come to that.
  update public.ledgra_bank_accounts set balance = balance + p_amount where id = b.id and balance = app.sum_of_lines(b.id);
end $$;
select app.offer('public.ledgra_post_bank_opening(uuid,date,numeric)', 'authenticated');

create or replace function app.sum_of_lines(p_bank_account_id uuid) returns numeric language sql stable security definer set search_path = '' as $$
  select coalesce(sum(app.signed_sum(txn_type, amount)), 0) from public.ledgra_bank_transactions
  where bank_account_id = p_bank_account_id and status <> 'excluded'
$$;

-- An account whose opening balance is taken back began with nothing, unless its bank says what it holds.
create or replace function app.take_bank_opening_back(p_entry_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.ledgra_bank_accounts b set balance = b.balance - o.amount
  from (
    select e.source_id, l.account_id, sum(l.debit - l.credit) as amount
    from public.ledgra_journal_entries e join public.ledgra_journal_lines l on l.journal_entry_id = e.id where e.id = p_entry_id group by 1, 2
  ) o
  where b.id = o.source_id and b.account_id = o.account_id and b.balance = o.amount + app.sum_of_lines(b.id) and not exists (
    select from public.ledgra_bank_statements s join public.ledgra_bank_statement_lines l on l.statement_id = s.id
    where s.bank_account_id = b.id and l.balance is not null)
$$;
