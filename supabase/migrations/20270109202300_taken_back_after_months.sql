-- Finance: a month keeps the payments and expenses that were taken back after it.

alter table public.ledgra_bank_transactions add column is_taken_back boolean not null default false;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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

create or replace function app.guard_bank_line() returns trigger language plpgsql set search_path = '' as $$
declare
  v_told constant text[] := '{bank_account_id,date,amount,txn_type,contra_account_id,contact_id,tax_rate_id,status}';
  v_written constant text[] := '{journal_entry_id,matched_to,from_books,is_taken_back,transfer_id,reconciliation_report_id}';
  v_new constant jsonb := to_jsonb(new);
  v_old constant jsonb := case tg_op when 'INSERT' then '{"from_books": false, "is_taken_back": false}' else to_jsonb(old) end;
begin
  if tg_op = 'DELETE' then
    if old.journal_entry_id is not null or old.matched_to is not null then
      raise exception 'This line is in the books. Take its posting back first.' using errcode = 'PT409';
    end if;
    return old;
  elsif exists (select from unnest(v_written) c where v_new ->> c is distinct from v_old ->> c)
    or new.status in ('posted', 'reconciled') and new.status is distinct from v_old ->> 'status'
  then
    raise exception 'A line is posted, matched and signed off by the functions for it.' using errcode = '42501';
  elsif (new.journal_entry_id is not null or new.matched_to is not null)
    and exists (select from unnest(v_told) c where v_new ->> c is distinct from v_old ->> c)
  then
    raise exception 'This line is in the books. Take its posting back first.' using errcode = 'PT409';
  end if;
  return new;
end $$;

create or replace function app.lines_to_reconcile(p_bank_account_id uuid, p_start date, p_end date)
returns setof public.ledgra_bank_transactions language sql stable security definer set search_path = '' as $$
  select * from public.ledgra_bank_transactions
  where bank_account_id = p_bank_account_id and date <= p_end and reconciliation_report_id is null and matched_to is null and not is_taken_back
    and case when from_books then is_reconciled else date >= p_start end
$$;

create or replace function public.ledgra_finalize_reconciliation(
  p_bank_account_id uuid, p_period_start date, p_period_end date, p_opening_balance numeric, p_closing_balance numeric,
  p_signature_name text, p_notes text default null, p_txn_ids uuid[] default '{}', p_statement_file_s3_key text default null,
  p_statement_file_name text default null, p_statement_file_sha256 text default null, p_statement_file_size_bytes bigint default null
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  r public.ledgra_reconciliation_reports;
  v_seen int;
begin
  perform app.require_finance((select company_id from public.ledgra_bank_accounts where id = p_bank_account_id), 'banking.approve');
  r := app.make_reconciliation_report(p_bank_account_id, p_period_start, p_period_end, p_opening_balance, p_closing_balance);
  update public.ledgra_bank_transactions set is_reconciled = true
  where id = any (p_txn_ids) and bank_account_id = p_bank_account_id and date <= p_period_end and matched_to is null
    and reconciliation_report_id is null and not is_taken_back;
  get diagnostics v_seen = row_count;
  if v_seen < cardinality(p_txn_ids) then
    raise exception 'Some of the chosen lines have changed. Look at them again.' using errcode = 'PT409', detail = 'changed';
  end if;
  perform app.seal_report(r.id, p_signature_name, p_notes,
    app.statement_file(p_statement_file_s3_key, p_statement_file_name, p_statement_file_sha256, p_statement_file_size_bytes));
  return r.id;
end $$;

select app.offer('public.ledgra_finalize_reconciliation(uuid,date,date,numeric,numeric,text,text,uuid[],text,text,text,bigint)', 'authenticated');

create or replace function public.ledgra_match_bank_lines(p_line_id uuid, p_candidate_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_bank_transactions;
  c public.ledgra_bank_transactions;
  b record;
  v_more numeric;
  v_rounding uuid;
begin
  perform app.require_finance((select company_id from public.ledgra_bank_transactions where id = p_line_id), 'banking.edit');
  v := app.take_bank_line(p_line_id);
  c := app.take_bank_line(p_candidate_id);
  perform app.require_open_line(v);
  if v.from_books or not c.from_books then
    raise exception 'A bank''s line is matched with one that the books wrote.' using errcode = '23514';
  elsif c.is_taken_back then
    raise exception 'That posting was taken back.' using errcode = 'PT409', detail = 'taken_back';
  elsif c.matched_to is not null or c.journal_entry_id is null or c.status <> 'posted' or c.is_reconciled then
    raise exception 'That posting is matched already.' using errcode = 'PT409', detail = 'matched';
  elsif (v.bank_account_id, v.txn_type) is distinct from (c.bank_account_id, c.txn_type) then
    raise exception 'Both lines have to be of the same account and direction.' using errcode = '23514';
  elsif v.amount <> c.amount then
    select a.account_id, a.currency, o.base_currency, o.settings into b
    from public.ledgra_bank_accounts a join public.ledgra_companies o on o.id = a.company_id where a.id = v.bank_account_id;
    if abs(v.amount - c.amount) > app.setting('fiscora', b.settings, 'banking', 'reconciliation_tolerance_amount')::numeric then
      raise exception 'These amounts differ by more than the tolerance of the banking defaults.' using errcode = '23514';
    end if;
    perform app.require_finance(v.company_id, 'banking.post');
    v_rounding := app.account_by_code(v.company_id, app.setting('fiscora', b.settings, 'banking', 'default_rounding_account'));
    if v_rounding is null then
      raise exception 'Choose an account for rounding in the banking defaults, where the difference goes.' using errcode = '23514';
    end if;
    v_more := app.signed_sum(v.txn_type, v.amount - c.amount);
    perform app.post_entry(v.company_id, jsonb_strip_nulls(jsonb_build_object('date', v.date, 'description', 'Difference of a matched bank line',
        'reference', v.reference, 'source_type', 'bank_txn', 'source_id', v.id, 'source_step', 'difference', 'currency', b.currency,
        'exchange_rate', case when b.currency <> b.base_currency then app.known_rate(v.company_id, b.currency, v.date) end)),
      jsonb_build_array(jsonb_build_object('account_id', b.account_id, case when v_more > 0 then 'debit' else 'credit' end, abs(v_more)),
        jsonb_build_object('account_id', v_rounding, case when v_more > 0 then 'credit' else 'debit' end, abs(v_more))));
  end if;
  update public.ledgra_bank_transactions set status = 'excluded', matched_to = v.id where id = c.id;
  update public.ledgra_bank_transactions set status = 'posted', journal_entry_id = c.journal_entry_id, transfer_id = c.transfer_id
  where id = v.id;
end $$;

select app.offer('public.ledgra_match_bank_lines(uuid,uuid)', 'authenticated');

create or replace function app.take_bank_lines_back(p_entry_id uuid, p_reversal_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_day constant date := (select date from public.ledgra_journal_entries where id = p_reversal_id);
begin
  perform from public.ledgra_bank_transactions where journal_entry_id = p_entry_id for update;
  if not exists (select from public.ledgra_bank_transactions t where journal_entry_id = p_entry_id and app.is_sealed(t)) then
    perform app.take_difference_back(t) from public.ledgra_bank_transactions t where journal_entry_id = p_entry_id and not from_books;
    update public.ledgra_bank_transactions set is_taken_back = true, transfer_id = null, is_reconciled = false
    where journal_entry_id = p_entry_id and from_books and matched_to is null and date < v_day;
    delete from public.ledgra_bank_transactions where journal_entry_id = p_entry_id and from_books and not is_taken_back;
    update public.ledgra_bank_transactions
    set status = case when contra_account_id is null then 'uncategorized' else 'categorized' end,
      journal_entry_id = null, transfer_id = null, is_reconciled = false
    where journal_entry_id = p_entry_id and not from_books;
  end if;
  insert into public.ledgra_bank_transactions (company_id, bank_account_id, date, description, reference, amount, txn_type,
    contact_id, status, classification_source, journal_entry_id, from_books, is_taken_back)
  select t.company_id, t.bank_account_id, e.date, e.description, e.reference, t.amount, case t.txn_type when 'credit' then 'debit' else 'credit' end,
    t.contact_id, 'posted', 'books', e.id, true, t.is_taken_back
  from public.ledgra_bank_transactions t join public.ledgra_journal_entries e on e.id = p_reversal_id
  -- Of a pair, the posting's own line says what the entry moved.
  where t.journal_entry_id = p_entry_id and not exists (select from public.ledgra_bank_transactions where matched_to = t.id);
end $$;

create or replace function public.ledgra_reconciliation_desk(p_bank_account_id uuid, p_until date default null, p_from date default null) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  b public.ledgra_bank_accounts;
  d public.ledgra_reconciliation_reports;
  v_last record;
  v_start date;
  v_first date;
  v_next date;
  v_until date;
  v_told record;
  v_opening uuid;
  -- Months are sealed one after the other, except for what lies before the first: that is reconciled from a day of choice.
  v_sealed_from constant date := (select min(period_start) from public.ledgra_reconciliation_reports
    where bank_account_id = p_bank_account_id and status = 'signed_off');
begin
  select * into b from public.ledgra_bank_accounts where id = p_bank_account_id;
  perform app.require_finance(b.company_id, 'banking.view');
  v_opening := app.default_account(b.company_id, 'opening_balance_equity');
  -- What was opened again comes before anything new.
  select * into d from public.ledgra_reconciliation_reports
  where bank_account_id = b.id and status = 'draft' and reopened_at is not null and p_from is null order by period_start limit 1;
  select period_end, closing_balance into v_last from public.ledgra_reconciliation_reports
  where bank_account_id = b.id and status = 'signed_off' and (coalesce(p_from, d.period_start) is null or period_end < coalesce(p_from, d.period_start))
  order by period_end desc limit 1;
  v_start := coalesce(p_from, d.period_start, v_last.period_end + 1);
  select min(period_start) - 1 into v_next from public.ledgra_reconciliation_reports
  where bank_account_id = b.id and status = 'signed_off' and period_start > v_start;
  select min(date) filter (where not from_books) into v_first from public.ledgra_bank_transactions
  where bank_account_id = b.id and reconciliation_report_id is null and matched_to is null and (v_start is null or date >= v_start);
  v_first := coalesce(v_first, v_start, (select min(date) from public.ledgra_bank_transactions
    where bank_account_id = b.id and reconciliation_report_id is null and matched_to is null and not is_taken_back), current_date);
  -- A month, unless it isn't over yet.
  v_until := least(coalesce(p_until, d.period_end,
    greatest(least((date_trunc('month', v_first) + interval '1 month')::date - 1, current_date), v_first)), v_next);
  select (select l.balance from app.told_balances(b.id) l where l.date between coalesce(v_start, v_first) and v_until
      order by l.date desc, l.uploaded_at desc, l.line_number desc limit 1) as closing,
    (select l.balance - l.amount from app.told_balances(b.id) l where l.date between coalesce(v_start, v_first) and v_until
      order by l.date, l.uploaded_at desc, l.line_number limit 1) as opening
  into v_told;
  return jsonb_build_object('sealed_until', v_last.period_end, 'start', coalesce(v_start, v_first), 'is_first', v_start is null, 'until', v_until,
    'latest', v_next, 'opening', coalesce(v_last.closing_balance, d.opening_balance, v_told.opening), 'closing', coalesce(v_told.closing, d.closing_balance),
    'earlier', (select jsonb_build_object('count', count(*), 'from', min(date)) from public.ledgra_bank_transactions
      where bank_account_id = b.id and not from_books and reconciliation_report_id is null and matched_to is null and status <> 'excluded'
        and date < v_sealed_from having count(*) > 0),
    'reopened', d.report_number,
    'lines', (select coalesce(jsonb_agg(jsonb_build_object('id', t.id, 'bank_account_id', t.bank_account_id, 'date', t.date, 'amount', t.amount,
        'txn_type', t.txn_type, 'description', t.description, 'reference', t.reference, 'category', t.category, 'status', t.status,
        'journal_entry_id', t.journal_entry_id, 'is_reconciled', t.is_reconciled, 'transfer_id', t.transfer_id,
        'contra_account_id', t.contra_account_id, 'contact_id', t.contact_id, 'tax_rate_id', t.tax_rate_id,
        'classification_notes', t.classification_notes, 'pair', case when m.id is not null then
          jsonb_build_object('date', m.date, 'description', m.description, 'reference', m.reference) end) order by t.date, t.created_at, t.id), '[]')
      from public.ledgra_bank_transactions t left join public.ledgra_bank_transactions m on m.matched_to = t.id
      where t.bank_account_id = b.id and not t.from_books and t.reconciliation_report_id is null and t.matched_to is null
        and t.date <= v_until and (v_start is null or t.date >= v_start)),
    'postings', (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'bank_account_id', bank_account_id, 'date', date, 'amount', amount,
        'txn_type', txn_type, 'description', description, 'reference', reference, 'category', category, 'status', status,
        'journal_entry_id', journal_entry_id, 'is_reconciled', is_reconciled, 'transfer_id', transfer_id) order by date, created_at, id), '[]')
      from public.ledgra_bank_transactions t
      where bank_account_id = b.id and from_books and reconciliation_report_id is null and matched_to is null and status = 'posted' and not is_taken_back
        and date <= v_until + 14 and not exists (
          select from public.ledgra_journal_lines l where l.journal_entry_id = t.journal_entry_id and l.account_id = v_opening)));
end $$;

select app.offer('public.ledgra_reconciliation_desk(uuid,date,date)', 'authenticated');

create or replace function public.ledgra_contact_revenue(p_company_id uuid, p_kind text, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with documents as (
      select contact_id, total, paid, due, 0::numeric as bills, 0::numeric as expenses, 1 as n
      from app.reported_documents(p_company_id, 'invoice', p_from, p_to) where p_kind = 'income' and status not in ('void', 'cancelled')
      union all
      select contact_id, total, 0, 0, total, 0, 1
      from app.reported_documents(p_company_id, 'bill', p_from, p_to) where p_kind <> 'income' and status <> 'void'
      union all
      select contact_id, -total, 0, 0, case p_kind when 'income' then 0 else -total end, 0, 0
      from app.voided_later(p_company_id, case p_kind when 'income' then 'invoice' else 'bill' end, p_from, p_to)
      union all
      select contact_id, amount, 0, 0, 0, amount, 1
      from app.reported_expenses(p_company_id, p_from, p_to) where p_kind <> 'income' and status in ('approved', 'reimbursed')
      union all
      select contact_id, amount, 0, 0, 0, amount, n from app.expenses_taken_back(p_company_id, p_from, p_to) where p_kind <> 'income'
    ), sums as (
      select coalesce(d.contact_id::text, '__none__') as "contactId", coalesce(c.name, 'Unassigned') as name, sum(n) as count,
        sum(total) as total, sum(paid) as paid, sum(due) as due, sum(bills) as "billTotal", sum(expenses) as "expenseTotal"
      from documents d left join public.ledgra_contacts c on c.id = d.contact_id group by 1, 2
    )
    select jsonb_build_object('rows', coalesce(jsonb_agg(s order by total desc, name, "contactId"), '[]'), 'grandTotal', coalesce(sum(total), 0))
    from sums s);
end $$;

select app.offer('public.ledgra_contact_revenue(uuid,text,date,date)', 'authenticated');

create or replace function app.expenses_taken_back(p_company_id uuid, p_from date default null, p_to date default null)
returns table (contact_id uuid, amount numeric, n int) language sql stable security definer set search_path = '' as $$
  select l.contact_id, case when is_back then -l.amount else l.amount end, case when is_back then 0 else 1 end
  from public.ledgra_journal_entries e
  join public.ledgra_journal_entries r on r.id = e.reversal_id
  join public.ledgra_companies c on c.id = e.company_id
  cross join lateral (select e.date between coalesce(p_from, '-infinity') and coalesce(p_to, 'infinity') as is_booked,
    r.date between coalesce(p_from, '-infinity') and coalesce(p_to, 'infinity') as is_back) p
  cross join lateral (
    select min(contact_id::text)::uuid as contact_id, round(sum(credit) / coalesce(e.exchange_rate, 1), app.booked_digits(c.base_currency)) as amount
    from public.ledgra_journal_lines where journal_entry_id = e.id) l
  where e.company_id = p_company_id and e.source_type = 'expense' and is_booked <> is_back
$$;
set check_function_bodies = on;
-- End of the functions.
