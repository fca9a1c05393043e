-- ---------------------------------------------------------------- revaluing what the bank has signed

-- Whether an entry, or what it takes back, gives an account another value and moves none of its money.
create function app.only_revalues(p_entry public.ledgra_journal_entries) returns boolean
language sql stable security definer set search_path = '' as $$
  select coalesce(p_entry.source_type = 'fx_revaluation' or p_entry.source_type = 'reversal' and exists (
    select from public.ledgra_journal_entries where id = p_entry.source_id and source_type = 'fx_revaluation'), false)
$$;

-- A foreign account is reconciled first and revalued then: its seal covers what the bank holds, not what that
-- is worth.
create or replace function app.guard_journal_entry() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_base text;
  v_fault text;
  v_changing text[] := '{attachments,is_reconciled,reversal_id,updated_at}';
begin
  if tg_op = 'DELETE' then
    if not app.has_finance_company(old.company_id) then return old; end if;
    if old.is_posted or old.is_reconciled then
      raise exception 'Posted or reconciled entries cannot be deleted — create a reversing entry instead.'
        using errcode = '23514';
    end if;
    perform app.log_finance(old.company_id, 'journal_entry', old.id::text, 'deleted',
      jsonb_build_object('date', old.date, 'description', old.description));
    return old;
  elsif tg_op = 'INSERT' then
    if new.is_posted then
      raise exception 'An entry is posted after its lines are written.' using errcode = '23514';
    end if;
    return new;
  elsif old.is_posted then
    -- The name goes when its account does.
    if new.created_by is null then v_changing := v_changing || 'created_by'::text; end if;
    if to_jsonb(new) - v_changing <> to_jsonb(old) - v_changing
      or old.reversal_id is not null and new.reversal_id is distinct from old.reversal_id
      or new.reversal_id is distinct from old.reversal_id and not exists (
        select from public.ledgra_journal_entries
        where id = new.reversal_id and source_type = 'reversal' and source_id = new.id and is_posted)
    then
      raise exception 'A posted entry stays as it is. Reverse it instead.' using errcode = '23514';
    end if;
    return new;
  elsif not new.is_posted then
    return new;
  end if;

  perform app.lock_books(new.company_id);
  select base_currency into v_base from public.ledgra_companies where id = new.company_id;
  if new.workflow_status not in ('draft', 'review') then
    v_fault := format('Cannot post a journal entry that is already "%s".', new.workflow_status);
  elsif new.currency <> v_base and new.exchange_rate is null then
    v_fault := format('Foreign-currency entry (%s) needs a valid exchange rate to %s.', new.currency, v_base);
  else
    v_fault := app.fault_in_lines(new, v_base);
  end if;
  if v_fault is not null then raise exception '%', v_fault using errcode = '23514'; end if;

  v_fault := app.closed_because(new.company_id, new.date, (
    select array_agg(distinct account_id) from public.ledgra_journal_lines
    where journal_entry_id = new.id and not app.only_revalues(new)
  ), new.overrides_lock);
  if v_fault is not null then raise exception '%', v_fault using errcode = 'PT409', detail = 'period_locked'; end if;
  new.overrides_lock := exists (select from public.ledgra_active_period_lock(new.company_id, new.date));

  new.entry_number := coalesce(new.entry_number, app.next_number(new.company_id, 'journal', 'JE'));
  new.posted_at := now();
  insert into public.ledgra_monthly_sums as sums
    (company_id, account_id, month, class_id, cost_center_id, location_id, project_id, debit, credit)
  select new.company_id, account_id, date_trunc('month', new.date), class_id, cost_center_id, location_id, project_id,
    sum(base_debit), sum(base_credit)
  from public.ledgra_journal_lines where journal_entry_id = new.id
  group by account_id, class_id, cost_center_id, location_id, project_id
  on conflict (company_id, month, account_id, class_id, cost_center_id, location_id, project_id)
    do update set debit = sums.debit + excluded.debit, credit = sums.credit + excluded.credit;
  perform app.log_finance(new.company_id, 'journal_entry', new.id::text,
    case when new.overrides_lock then 'posted_in_closed_period' else 'posted' end,
    jsonb_build_object('number', new.entry_number, 'date', new.date, 'description', new.description));
  return new;
end $$;

-- ---------------------------------------------------------------- figures that agree to the cent

-- A closing balance is rounded once, as the ledger has it, and not with each month's movements.
create or replace function public.ledgra_executive_summary(p_company_id uuid, p_year int, p_month int) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_start constant date := make_date(p_year, p_month, 1);
  v_end constant date := v_start + interval '1 month' - interval '1 day';
  v_prior constant date := v_start - interval '1 month';
  v_digits constant int := (select app.booked_digits(base_currency) from public.ledgra_companies where id = p_company_id);
begin
  perform app.require_reports(p_company_id);
  return (
    with banks as materialized (
      select b.id, b.balance, r.rate from public.ledgra_bank_accounts b
      join (select currency, app.known_rate(p_company_id, currency, v_end) as rate from (
        select distinct currency from public.ledgra_bank_accounts where company_id = p_company_id) c) r using (currency)
      where b.company_id = p_company_id
    ), cash as materialized (
      select case when date > v_end then 'later' when date >= v_start then 'current' else 'prior' end as month,
        round(coalesce(sum(amount / rate) filter (where txn_type = 'credit'), 0), v_digits) as money_in,
        round(coalesce(sum(amount / rate) filter (where txn_type <> 'credit'), 0), v_digits) as money_out,
        sum(case txn_type when 'credit' then amount else -amount end / rate) as movement
      from public.ledgra_bank_transactions t join banks b on b.id = t.bank_account_id
      where t.status <> 'excluded' and date >= v_prior group by 1
    ), results as materialized (
      select case when month >= v_start then 'current' else 'prior' end as month,
        coalesce(sum(credit - debit) filter (where account_type = 'revenue'), 0) as income,
        coalesce(sum(debit - credit) filter (where account_type = 'expense'), 0) as expenses
      from app.ledger_sums(p_company_id, v_prior, v_end, '{month}') s
      join public.ledgra_accounts a on a.id = s.account_id and a.account_type in ('revenue', 'expense') group by 1
    ), documents as materialized (
      select kind, case when date >= v_start then 'current' else 'prior' end as month, count(*), sum(total) as total, sum(due) as due
      from (values ('invoice'), ('bill')) k (kind) cross join lateral app.reported_documents(p_company_id, kind, v_prior, v_end)
      where status not in ('void', 'cancelled') group by 1, 2
    ), balance as (
      select coalesce(sum(balance / rate), 0) as now from banks
    ), closing as (
      select now - coalesce((select movement from cash where month = 'later'), 0) as current from balance
    )
    select jsonb_build_object('isEmpty', now = 0 and not exists (select from cash) and not exists (select from results)
      and not exists (select from documents)) || (
      select jsonb_object_agg(m.month, jsonb_build_object(
        'cashIn', coalesce(c.money_in, 0), 'cashOut', coalesce(c.money_out, 0), 'cashMovement', coalesce(c.money_in - c.money_out, 0),
        'closingBalance', round(closing.current
          - case m.month when 'prior' then coalesce((select movement from cash where month = 'current'), 0) else 0 end, v_digits),
        'income', coalesce(r.income, 0), 'expenses', coalesce(r.expenses, 0), 'profit', coalesce(r.income - r.expenses, 0),
        'arOutstanding', coalesce(i.due, 0), 'apOutstanding', coalesce(b.due, 0),
        'invoiceCount', coalesce(i.count, 0), 'invoiceTotal', coalesce(i.total, 0)))
      from (values ('current'), ('prior')) m (month)
      cross join closing
      left join cash c on c.month = m.month
      left join results r on r.month = m.month
      left join documents i on i.month = m.month and i.kind = 'invoice'
      left join documents b on b.month = m.month and b.kind = 'bill')
    from balance);
end $$;

-- What was open on a day is what the control account held then, whatever was paid, credited or voided since.
create or replace function public.ledgra_aged_detail(p_company_id uuid, p_kind text, p_as_of date) returns json
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with later as materialized (
      select document_id, sum(amount) as amount from (
        select invoice_id as document_id, amount from public.ledgra_invoice_payments where company_id = p_company_id and payment_date > p_as_of
        union all
        select bill_id, amount from public.ledgra_bill_payments where company_id = p_company_id and payment_date > p_as_of
        union all
        select coalesce(invoice_id, bill_id), amount from public.ledgra_credit_uses where company_id = p_company_id and date > p_as_of
      ) settled where document_id is not null group by 1
    ), open as (
      select coalesce(d.contact_id::text, '__none__') as contact_id,
        coalesce(nullif(trim(c.display_name), ''), c.name, '(Unassigned)') as contact_name,
        d.id, coalesce(nullif(d.number, ''), '—') as number, d.date, d.due_date, greatest(p_as_of - d.due_date, 0) as late,
        d.total, d.paid - day.later as paid, case when day.is_void_since then d.total else d.due + day.later end as due
      from app.reported_documents(p_company_id, case p_kind when 'ap' then 'bill' else 'invoice' end, null, p_as_of) d
      left join public.ledgra_contacts c on c.id = d.contact_id
      left join later l on l.document_id = d.id
      cross join lateral (select
        case when l.amount is null then 0 else d.paid - round(greatest((
          select amount_paid from public.ledgra_invoices where id = d.id union all
          select amount_paid from public.ledgra_bills where id = d.id) - l.amount, 0) / d.rate, d.digits) end as later,
        d.status = 'void' and exists (
          select from public.ledgra_journal_entries e join public.ledgra_journal_entries r on r.id = e.reversal_id
          where e.id = d.entry_id and r.date > p_as_of) as is_void_since) day
      where day.is_void_since or d.due + day.later > 0
    ), aged as (
      select *, case when late = 0 then 'current' when late <= 30 then 'days30' when late <= 60 then 'days60'
        when late <= 90 then 'days90' else 'over90' end as bucket from open
    )
    select coalesce(json_agg(json_build_object('contactId', contact_id, 'contactName', contact_name, 'documents', documents,
      'subtotal', subtotal) order by outstanding desc, contact_name, contact_id), '[]')
    from (
      select contact_id, contact_name, sum(due) as outstanding,
        json_agg(json_build_object('id', id, 'number', number, 'issueDate', date, 'dueDate', due_date, 'daysOverdue', late,
          'total', total, 'paid', paid, 'outstanding', due, 'bucket', bucket) order by coalesce(due_date, date), date, number) as documents,
        json_build_object('total', sum(total), 'paid', sum(paid), 'outstanding', sum(due),
          'current', coalesce(sum(due) filter (where bucket = 'current'), 0), 'days30', coalesce(sum(due) filter (where bucket = 'days30'), 0),
          'days60', coalesce(sum(due) filter (where bucket = 'days60'), 0), 'days90', coalesce(sum(due) filter (where bucket = 'days90'), 0),
          'over90', coalesce(sum(due) filter (where bucket = 'over90'), 0)) as subtotal
      from aged group by 1, 2) groups);
end $$;

-- ---------------------------------------------------------------- tax that comes late

-- Entries dated in a period whose return was filed before they were posted. The next return takes them along,
-- or their tax would be in none, unless a corrected one for their own period was filed since. One for the same
-- days at another authority has them too.
create function app.late_tax_entries(p_company_id uuid, p_from date, p_to date) returns setof uuid
language sql stable security definer set search_path = '' as $$
  select e.id from public.ledgra_journal_entries e
  where e.company_id = p_company_id and e.is_posted and e.date < p_from
    and exists (select from public.ledgra_tax_returns r where r.company_id = p_company_id
      and e.date between r.period_start and r.period_end and r.filed_at < e.posted_at)
    and not exists (select from public.ledgra_tax_returns r where r.company_id = p_company_id
      and r.period_end >= e.date and r.filed_at > e.posted_at and (r.period_start, r.period_end) <> (p_from, p_to))
$$;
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
    where e.company_id = p_company_id and e.is_posted
      and (e.date between p_from and p_to or e.id in (select app.late_tax_entries(p_company_id, p_from, p_to)))
    group by e.id having bool_or(k.is_taxed) and not coalesce(bool_or(k.is_opening), false)
  )
  select t.id, t.is_output, sum(case when t.is_output then 1 else -1 end * (l.base_credit - l.base_debit))
  from entries e join public.ledgra_journal_lines l on l.journal_entry_id = e.id join tax t on t.id = l.account_id
  group by t.id, t.is_output
$$;

create or replace function app.tax_return_totals(p_company_id uuid, p_from date, p_to date) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'sales_subtotal', coalesce(sum(round(subtotal / rate, digits)), 0),
    'tax_collected', coalesce(sum(round(tax_total / rate, digits)), 0),
    'invoice_count', count(*)
  ) || (
    select case when count(*) > 0 then jsonb_build_object('late_entries', count(*)) else '{}' end
    from app.late_tax_entries(p_company_id, p_from, p_to) late (entry_id)
    where exists (select from public.ledgra_journal_lines where journal_entry_id = late.entry_id and account_id in (
      select account_id from app.booked_tax(p_company_id, p_from, p_to)))
  ) || (
    select jsonb_build_object('output_tax', output, 'input_tax', input, 'net_due', output - input) from (
      select coalesce(sum(amount) filter (where is_output), 0) as output, coalesce(sum(amount) filter (where not is_output), 0) as input
      from app.booked_tax(p_company_id, p_from, p_to)) booked
  )
  from (
    select i.subtotal, i.tax_total, coalesce(i.exchange_rate, 1) as rate, app.booked_digits(c.base_currency) as digits
    from public.ledgra_invoices i join public.ledgra_companies c on c.id = i.company_id
    where i.company_id = p_company_id and i.issue_date between p_from and p_to
      and i.status in ('sent', 'viewed', 'partial', 'overdue', 'paid')
  ) invoices
$$;

-- ---------------------------------------------------------------- from an entry to its documents

-- What an entry was posted for: the record that posted it, the invoices or bills that it pays, and what the bank
-- tells of it, named by its account. Whoever asks sees those that they may see.
create function public.ledgra_entry_papers(p_entry_id uuid) returns table (place text, id uuid, number text)
language sql stable set search_path = '' as $$
  with entry as materialized (
    select source_type, source_id from public.ledgra_journal_entries where id = p_entry_id
  ), used as materialized (
    select * from public.ledgra_credit_uses where journal_entry_id = p_entry_id
  ), paid as materialized (
    select invoice_id from public.ledgra_invoice_payments where journal_entry_id = p_entry_id union select invoice_id from used
  ), settled as materialized (
    select bill_id from public.ledgra_bill_payments where journal_entry_id = p_entry_id and payment_run_id is null
    union select bill_id from used
  )
  select 'pay-runs', r.id, r.run_number from entry join public.ledgra_pay_runs r on r.id = source_id where source_type = 'pay_run'
  union all
  select 'bill-payments', r.id, r.run_number from entry join public.ledgra_payment_runs r on r.id = source_id where source_type = 'payment_run'
  union all
  select 'reimbursements', r.id, r.run_number from entry join public.ledgra_reimbursement_runs r on r.id = source_id
  where source_type = 'reimbursement_run'
  union all
  select 'expenses', x.id, x.description from entry join public.ledgra_expenses x on x.id = source_id where source_type = 'expense'
  union all
  select 'delivery-notes', n.id, n.note_number from entry join public.ledgra_delivery_notes n on n.id = source_id where source_type = 'delivery_note'
  union all
  select 'goods-receipts', g.id, g.grn_number from entry join public.ledgra_goods_receipts g on g.id = source_id where source_type = 'goods_receipt'
  union all
  select 'credit-notes', n.id, n.credit_number from public.ledgra_credit_notes n
  where n.id in (select source_id from entry where source_type = 'credit_note' union select credit_note_id from used)
  union all
  select 'retainers', r.id, r.retainer_number from public.ledgra_retainers r
  where r.id in (select source_id from entry where source_type = 'retainer' union select retainer_id from used)
  union all
  select 'vendor-credits', v.id, v.credit_number from public.ledgra_vendor_credits v
  where v.id in (select source_id from entry where source_type = 'vendor_credit' union select vendor_credit_id from used)
  union all
  (select 'invoices', i.id, i.invoice_number from public.ledgra_invoices i
    where i.id in (select source_id from entry where source_type = 'invoice' union select invoice_id from paid) order by issue_date, i.id)
  union all
  (select 'bills', b.id, b.bill_number from public.ledgra_bills b
    where b.id in (select source_id from entry where source_type = 'bill' union select bill_id from settled) order by issue_date, b.id)
  union all
  select 'transactions', t.id, b.account_name from public.ledgra_bank_transactions t
  join public.ledgra_bank_accounts b on b.id = t.bank_account_id where t.journal_entry_id = p_entry_id and t.matched_to is null
$$;
select app.offer('public.ledgra_entry_papers(uuid)', 'authenticated');

-- ---------------------------------------------------------------- what waits for the bank

-- An opening balance that someone posted by hand is in the first statement's own: no bank will tell of it.
create or replace function public.ledgra_reconciliation_desk(p_bank_account_id uuid, p_until date default null) returns jsonb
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
begin
  select * into b from public.ledgra_bank_accounts where id = p_bank_account_id;
  perform app.require_finance(b.company_id, 'banking.view');
  v_opening := app.default_account(b.company_id, 'opening_balance_equity');
  -- What was opened again comes before anything new.
  select * into d from public.ledgra_reconciliation_reports
  where bank_account_id = b.id and status = 'draft' and reopened_at is not null order by period_start limit 1;
  select period_end, closing_balance into v_last from public.ledgra_reconciliation_reports
  where bank_account_id = b.id and status = 'signed_off' and (d.id is null or period_end < d.period_start) order by period_end desc limit 1;
  v_start := coalesce(d.period_start, v_last.period_end + 1);
  select min(period_start) - 1 into v_next from public.ledgra_reconciliation_reports
  where bank_account_id = b.id and status = 'signed_off' and period_start > v_start;
  select min(date) filter (where not from_books) into v_first from public.ledgra_bank_transactions
  where bank_account_id = b.id and reconciliation_report_id is null and matched_to is null and (v_start is null or date >= v_start);
  v_first := coalesce(v_first, v_start, (select min(date) from public.ledgra_bank_transactions
    where bank_account_id = b.id and reconciliation_report_id is null and matched_to is null), current_date);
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
      where bank_account_id = b.id and from_books and reconciliation_report_id is null and matched_to is null and status = 'posted'
        and date <= v_until + 14 and not exists (
          select from public.ledgra_journal_lines l where l.journal_entry_id = t.journal_entry_id and l.account_id = v_opening)));
end $$;
