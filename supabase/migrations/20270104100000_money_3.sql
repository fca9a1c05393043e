-- Whom a workspace wrote to today, without its own people.
create table app.people_reached (
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  day date not null,
  address text not null,
  primary key (workspace_id, day, address)
);

-- Where people see to it, if the event alone doesn't say.
alter table public.ledgra_notices add column place text;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function finish_work(uuid,text);

drop function count_letter(text,uuid);

drop function ledgra_reconciliation_desk(uuid,date);

create or replace function public.finish_work(p_id uuid, p_error text default null, p_waits boolean default false) returns text
language sql security definer set search_path = '' as $$
  update public.due_work set
    status = case when p_error is null then 'done' when p_waits and created_at > now() - interval '7 days' then 'waiting'
      when attempts >= 8 then 'failed' else 'waiting' end,
    attempts = attempts - (p_error is not null and p_waits)::int,
    due_at = case when p_error is null then due_at when p_waits then now() + interval '30 minutes'
      else now() + interval '1 minute' * power(3, attempts - 1) end,
    last_error = p_error
  where id = p_id and status = 'running'
  returning status
$$;

select app.offer('public.finish_work(uuid,text,boolean)', 'service_role');

create or replace function public.count_letter(
  p_to text, p_sender uuid, p_workspace_id uuid default null, p_about text default null, p_per_day int default null
) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_address constant text := lower(trim(p_to));
  v_age constant interval := now() - (select created_at from public.workspaces where id = p_workspace_id);
  v_is_member constant boolean := exists (
    select from public.workspace_members m join auth.users u on u.id = m.user_id
    where m.workspace_id = p_workspace_id and lower(u.email) = v_address);
  v record;
  v_count int;
begin
  delete from app.letters where since < now() - interval '1 hour';
  for v in
    select * from (values
      ('by ' || p_sender, case when p_about is null then 100 end, 'You have sent very many letters.'),
      ('to ' || v_address, case when p_about is null then 5 end, 'This address got several letters already.'),
      (p_about || ' to ' || v_address, 5, 'This was sent to this address several times already.'),
      (p_workspace_id || ' to ' || v_address, case when v_is_member then 200 when v_age < interval '3 days' then 10 else 60 end,
        'This address got very many letters already.')
    ) as t (key, most, reason) where key is not null and most is not null
  loop
    insert into app.letters as l (key) values (v.key)
    on conflict (key) do update set count = l.count + (l.last_at < now())::int, last_at = now()
    returning count into v_count;
    if v_count > v.most then
      raise exception '% Try again in an hour.', v.reason using errcode = 'PT429', detail = 'throttled';
    end if;
  end loop;

  if v_age is null or v_is_member then return; end if;
  delete from app.people_reached where day < current_date;
  insert into app.people_reached (workspace_id, day, address) values (p_workspace_id, current_date, v_address) on conflict do nothing;
  if not found then return; end if;
  select count(*) into v_count from app.people_reached where workspace_id = p_workspace_id and day = current_date;
  if v_count > coalesce(p_per_day, case when v_age < interval '2 days' then 50 when v_age < interval '7 days' then 200
    when v_age < interval '30 days' then 1000 else 10000 end)
  then
    raise exception 'Your workspace has written to very many people today. The others can be written to tomorrow.'
      using errcode = 'PT429', detail = 'throttled';
  end if;
end $$;

select app.offer('public.count_letter(text,uuid,uuid,text,int)', 'service_role');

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
end $$;

select app.offer('public.ledgra_post_bank_opening(uuid,date,numeric)', 'authenticated');

create or replace function app.write_entry_lines(p_entry_ids uuid[], p_always boolean, p_bank_account_id uuid) returns void
language sql security definer set search_path = '' as $$
  with moved as (
    select e.id, e.company_id, e.date, e.description, e.reference, b.id as bank_account_id, b.currency,
      case when count(distinct l.contact_id) = 1 then min(l.contact_id::text)::uuid end as contact_id,
      case
        when b.currency = coalesce(e.currency, c.base_currency) then sum(l.debit - l.credit)
        when b.currency = c.base_currency then sum(l.base_debit - l.base_credit)
        when sum(l.debit - l.credit) = 0 then 0
        else sum(l.base_debit - l.base_credit) * app.known_rate(e.company_id, b.currency, e.date)
      end as amount
    from public.ledgra_journal_entries e
    join public.ledgra_companies c on c.id = e.company_id
    join public.ledgra_journal_lines l on l.journal_entry_id = e.id
    join lateral (select * from public.ledgra_bank_accounts where company_id = e.company_id and account_id = l.account_id
      order by created_at, id limit 1) b on p_bank_account_id is null or b.id = p_bank_account_id
    where e.id = any (p_entry_ids) and (p_always or coalesce(e.source_type, '')
        not in ('opening_balance', 'bank_opening', 'migration', 'fx_revaluation', 'reversal')
      and (p_bank_account_id is not null or coalesce(e.source_type, '') not in ('bank_txn', 'bank_transfer')))
    group by e.id, c.id, b.id, b.currency
  ), rounded as (
    select *, round(amount, app.booked_digits(currency)) as rest from moved
  )
  insert into public.ledgra_bank_transactions (company_id, bank_account_id, date, description, reference, amount, txn_type,
    contact_id, status, classification_source, journal_entry_id, from_books)
  select company_id, bank_account_id, date, description, reference, abs(rest), case when rest > 0 then 'credit' else 'debit' end,
    contact_id, 'posted', 'books', id, true
  from rounded where rest <> 0
$$;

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
      where bank_account_id = b.id and from_books and reconciliation_report_id is null and matched_to is null and status = 'posted'
        and date <= v_until + 14 and not exists (
          select from public.ledgra_journal_lines l where l.journal_entry_id = t.journal_entry_id and l.account_id = v_opening)));
end $$;

select app.offer('public.ledgra_reconciliation_desk(uuid,date,date)', 'authenticated');

create or replace function app.foreign_balances(p_company_id uuid, p_from date, p_to date)
returns table (kind text, account_id uuid, contact_id uuid, currency text, amount numeric, booked numeric)
language sql stable security definer set search_path = '' as $$
  with company as (select id, base_currency from public.ledgra_companies where id = p_company_id),
  documents as (
    select 'invoice' as kind, 1 as sign, i.contact_id, i.currency, i.exchange_rate, to_jsonb(i) as document, i.amount_due
      + (select coalesce(sum(p.amount), 0) from public.ledgra_invoice_payments p where p.invoice_id = i.id and p.payment_date > p_to)
      + (select coalesce(sum(u.amount), 0) from public.ledgra_credit_uses u where u.invoice_id = i.id and u.date > p_to) as open
    from company c join public.ledgra_invoices i on i.company_id = c.id
    where i.currency <> c.base_currency and i.issue_date between p_from and p_to and i.status not in ('draft', 'cancelled', 'void')
    union all
    select 'bill', -1, b.contact_id, b.currency, b.exchange_rate, to_jsonb(b), b.amount_due
      + (select coalesce(sum(p.amount), 0) from public.ledgra_bill_payments p where p.bill_id = b.id and p.payment_date > p_to)
      + (select coalesce(sum(u.amount), 0) from public.ledgra_credit_uses u where u.bill_id = b.id and u.date > p_to)
    from company c join public.ledgra_bills b on b.company_id = c.id
    where b.currency <> c.base_currency and b.issue_date between p_from and p_to and b.status not in ('draft', 'void')
  )
  select d.kind || 's', coalesce(app.control_account(d.kind, d.document),
      app.posting_account(p_company_id, case d.kind when 'invoice' then 'receivables' else 'payables' end)),
    d.contact_id, d.currency, d.sign * d.open, d.sign * d.open / coalesce(d.exchange_rate, 1)
  from documents d where d.open > 0
  union all
  select 'bank', m.account_id, null, m.currency, sum(m.amount), sum(m.booked) from (
    select a.account_id, a.currency, sum(l.base_debit - l.base_credit) as booked, case when e.currency = a.currency then sum(l.debit - l.credit)
      -- An entry in another currency moved as much as the account's own lines say; an opening balance has none.
      else coalesce((
        select sum(app.signed_sum(t.txn_type, t.amount)) from public.ledgra_bank_transactions t
        join public.ledgra_bank_accounts b on b.id = t.bank_account_id and b.account_id = a.account_id
        where t.journal_entry_id = e.id and t.status <> 'excluded' and not exists (select from public.ledgra_bank_transactions where matched_to = t.id)),
        sum(l.base_debit - l.base_credit) * app.exchange_rate(p_company_id, a.currency, e.date)) end as amount
    from company c
    join (select distinct company_id, b.account_id, b.currency from public.ledgra_bank_accounts b) a on a.company_id = c.id
    join public.ledgra_journal_lines l on l.account_id = a.account_id
    join public.ledgra_journal_entries e on e.id = l.journal_entry_id and e.is_posted and e.date <= p_to
    where a.currency <> c.base_currency
      -- Earlier revaluations moved no money.
      and not app.only_revalues(e)
    group by a.account_id, a.currency, e.id
  ) m where m.amount is not null
  group by m.account_id, m.currency
$$;

create or replace function public.ledgra_answer_estimate(p_link_id uuid, p_id uuid, p_answer text) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  l public.ledgra_portal_links;
  v public.ledgra_estimates;
begin
  select * into strict l from public.ledgra_portal_links where id = p_link_id and portal_type = 'client';
  if p_answer not in ('accepted', 'declined') then raise exception 'An estimate is accepted or declined.' using errcode = '22023'; end if;
  perform app.lock_books(l.company_id);
  select * into v from public.ledgra_estimates where id = p_id and contact_id = l.contact_id for update;
  if v.status is distinct from 'sent' or v.expiry_date < (now() at time zone 'utc')::date then return false; end if;
  perform app.move_document('estimate', p_id, p_answer);
  perform app.log_portal(l.company_id, 'estimate_' || p_answer, l.portal_type, l.identity_id, jsonb_build_object('number', v.estimate_number));
  perform public.schedule_work('fiscora-portal-answer', jsonb_build_object('to', address, 'company_id', l.company_id,
    'number', v.estimate_number, 'answer', p_answer, 'name', (select name from public.ledgra_contacts where id = l.contact_id)))
  from public.ledgra_portal_settings s cross join unnest(s.notify_team_emails) address
  where s.company_id = l.company_id and s.notify_on_estimate_response;
  return true;
end $$;

select app.offer('public.ledgra_answer_estimate(uuid,uuid,text)', 'service_role');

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
      perform app.tell_finance(p_company_id, 'approval.requested', jsonb_build_object('id', v.id, 'document_id', v.id, 'place', 'expenses',
        'text', format('An expense waits for an approval: %s, %s.', v.description, app.money_text(p_company_id, v.amount, v.currency))));
    end if;
  end if;
  return v;
end $$;

create or replace function app.fault_in_lines(p_entry public.ledgra_journal_entries, p_base text) returns text
language plpgsql stable security definer set search_path = '' as $$
declare
  v_currency constant text := coalesce(p_entry.currency, p_base);
  v record;
begin
  select sum(l.debit) as debit, sum(l.credit) as credit, sum(l.base_debit) as base_debit, sum(l.base_credit) as base_credit,
    (array_agg(f.fault order by l.position) filter (where f.fault is not null))[1] as fault
  into v
  from public.ledgra_journal_lines l join public.ledgra_accounts a on a.id = l.account_id
  cross join lateral (select format('Line %s: ', l.position) || case
    -- What was posted to an account before it was archived can still be taken back.
    when not a.is_active and p_entry.source_type is distinct from 'reversal' then format('"%s" is archived.', a.name)
    -- What a company begins with, and what revalues, is the sum of many.
    when a.control_type <> '' and l.contact_id is null
      and coalesce(p_entry.source_type, '') not in ('opening_balance', 'migration', 'fx_revaluation', 'reversal') then
      format('"%s" is a %s control account — pick a contact.', a.name, upper(a.control_type))
    when upper(l.currency) <> v_currency then
      format('currency %s differs from entry currency %s.', upper(l.currency), v_currency)
  end as fault) f
  where l.journal_entry_id = p_entry.id;

  return case
    when v.debit is null then 'Add at least one line before posting.'
    when v.fault is not null then v.fault
    when v.debit <> v.credit then
      format('Debits (%s) must equal credits (%s).', to_char(v.debit, 'FM999999999999990.00'), to_char(v.credit, 'FM999999999999990.00'))
    when v.base_debit <> v.base_credit or v.base_debit = 0 then
      format('Debits (%s %s) must equal credits (%s %s).', p_base, to_char(v.base_debit, 'FM999999999999990.00'),
        p_base, to_char(v.base_credit, 'FM999999999999990.00'))
  end;
end $$;

create or replace function app.tell_finance(p_company_id uuid, p_event text, p_data jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.ledgra_companies;
  v_own jsonb;
  v_is_shown boolean;
begin
  select * into v from public.ledgra_companies where id = p_company_id;
  -- What a company begins with is no news.
  if v.id is null or v.created_at = now() then return; end if;
  perform app.tell_webhooks('fiscora', v.workspace_id, p_event, p_data || jsonb_build_object('company_id', v.id),
    jsonb_build_object('company_id', v.id));
  select value into v_own from public.ledgra_admin_settings where company_id = v.id and key = 'notifications';

  -- What people can be told of is shown to them until someone says otherwise.
  if p_event = any ('{invoice.paid,invoice.overdue,bill.due,bill.approved,low_stock,reconciliation.drift,approval.requested,'
    'payroll.run,period.closing,report.ready,tax.filing_due}') and p_data ? 'text'
  then
    v_is_shown := coalesce((v_own #>> '{channels,in_app,enabled}')::boolean, true)
      and coalesce((v_own #>> array['events', p_event, 'in_app'])::boolean, true);
    if v_is_shown or (v_own #>> '{digest,enabled}')::boolean then
      insert into public.ledgra_notices (company_id, area, event, text, place, is_shown)
      values (v.id, app.area_of_event(p_event), p_event, p_data ->> 'text', p_data ->> 'place', v_is_shown);
    end if;
  end if;
  if v_own -> 'events' ? p_event
    or app.list(v.settings #> '{automation,rules}') @> jsonb_build_array(jsonb_build_object('event', p_event, 'enabled', true))
  then
    perform public.schedule_work('fiscora-notice',
      jsonb_build_object('company_id', v.id, 'event', p_event, 'text', p_data ->> 'text', 'id', p_data ->> 'id', 'at', clock_timestamp()),
      now(), gen_random_uuid()::text);
  end if;
end $$;

create or replace function app.tell_of_unsent_invoice() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  insert into public.ledgra_notices (company_id, area, event, text, place)
  select i.company_id, 'sales', 'invoice.unsent', format('%s couldn''t be mailed to %s: %s', i.invoice_number, coalesce(c.email, 'its customer'),
    new.last_error), 'invoices/' || i.id
  from public.ledgra_invoices i left join public.ledgra_contacts c on c.id = i.contact_id
  where i.id::text = new.payload ->> 'invoice_id' and i.status <> 'void';
  return null;
end $$;

create or replace function public.ledgra_take_reminders(p_company_id uuid) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := (now() at time zone 'utc')::date;
  v_letters jsonb;
begin
  with reached as (
    select i.*, c.name, c.email, c.customer_language, (
      select max(step) from (
        select unnest(s.reminder_days_overdue) as step union all select -unnest(s.before_due_days)) steps
      where step <= v_today - i.due_date and ((step > 0) = (v_today >= i.due_date) or step = 0 and v_today = i.due_date)) as step
    from public.ledgra_payment_reminder_settings s
    join public.ledgra_invoices i on i.company_id = s.company_id
    join public.ledgra_contacts c on c.id = i.contact_id
    where s.company_id = p_company_id and i.amount_due > 0 and i.status in ('sent', 'viewed', 'partial') and c.email like '%_@_%'
  ), taken as (
    insert into public.ledgra_payment_reminders (company_id, invoice_id, step, sent_to)
    select company_id, id, step, email from reached r
    where step is not null and not exists (select from public.ledgra_payment_reminders p where p.invoice_id = r.id and p.step >= r.step)
    on conflict do nothing returning id, invoice_id, step
  )
  select coalesce(jsonb_agg(jsonb_build_object('contact_id', contact_id, 'email', email, 'name', name, 'language', customer_language, 'invoices', invoices)), '[]')
  into v_letters
  from (
    select r.contact_id, r.email, r.name, r.customer_language, jsonb_agg(jsonb_build_object('reminder_id', t.id, 'number', r.invoice_number,
      'due_date', r.due_date, 'currency', r.currency, 'amount_due', r.amount_due) order by r.due_date, r.invoice_number) as invoices
    from taken t join reached r on r.id = t.invoice_id group by 1, 2, 3, 4) letters;
  return v_letters;
end $$;

select app.offer('public.ledgra_take_reminders(uuid)', 'service_role');

create or replace function public.ledgra_give_back_reminders(p_ids uuid[]) returns void language sql security definer set search_path = '' as $$
  delete from public.ledgra_payment_reminders where id = any (p_ids)
$$;

select app.offer('public.ledgra_give_back_reminders(uuid[])', 'service_role');

create or replace function public.ledgra_portal_papers(p_link_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  with l as (select * from public.ledgra_portal_links where id = p_link_id),
  documents as (select d.* from l cross join app.portal_documents(l.contact_id, l.portal_type) d),
  moves as (
    select d.date, 0 as sort, d.kind as what, d.number, d.currency, d.total as amount from documents d where d.kind in ('invoice', 'bill')
    union all
    select i.issue_date, 1, 'paid_before', i.invoice_number, i.currency, -i.paid_before
    from public.ledgra_invoices i join documents d on d.id = i.id where i.paid_before > 0
    union all
    select b.issue_date, 1, 'paid_before', b.bill_number, b.currency, -b.paid_before
    from public.ledgra_bills b join documents d on d.id = b.id where b.paid_before > 0
    union all
    select p.payment_date, 2, 'payment', d.number, d.currency, -p.amount from public.ledgra_invoice_payments p join documents d on d.id = p.invoice_id
    union all
    select p.payment_date, 2, 'payment', d.number, d.currency, -p.amount from public.ledgra_bill_payments p join documents d on d.id = p.bill_id
    union all
    select u.date, 2, 'credit', d.number, d.currency, -u.amount
    from public.ledgra_credit_uses u join documents d on d.id = coalesce(u.invoice_id, u.bill_id)
  ), ranked as (select *, row_number() over (order by date desc, sort desc, number desc) as n from moves),
  -- The month under way, and when its fiscal year began: what was earned and spent counts from there.
  span as (
    select date_trunc('month', now() at time zone 'utc')::date as month, (date_trunc('year', (now() at time zone 'utc') - make_interval(months => fiscal_year_start - 1))
      + make_interval(months => fiscal_year_start - 1))::date as year
    from public.ledgra_companies where id = (select company_id from l)
  ), held as (
    select a.code, a.name, sum(s.debit - s.credit) as rest
    from public.ledgra_monthly_sums s join public.ledgra_accounts a on a.id = s.account_id cross join span
    where s.company_id = (select company_id from l) and s.month <= span.month
      and (a.account_type not in ('revenue', 'expense') or s.month >= span.year)
    group by a.id
    union all
    select null, 'Retained Earnings of Earlier Years', sum(s.debit - s.credit)
    from public.ledgra_monthly_sums s join public.ledgra_accounts a on a.id = s.account_id cross join span
    where s.company_id = (select company_id from l) and s.month < span.year and a.account_type in ('revenue', 'expense')
  )
  select jsonb_build_object(
    'documents', (select coalesce(jsonb_agg(to_jsonb(d) - 'n' order by n), '[]')
      from (select *, row_number() over (partition by kind order by date desc, number desc) as n from documents) d where n <= 1000),
    'moves', (select coalesce(jsonb_agg(to_jsonb(r) - '{n,sort}'::text[] order by n desc), '[]') from ranked r where n <= 1000),
    'before', (select coalesce(jsonb_object_agg(currency, amount), '{}') from (select currency, sum(amount) as amount from ranked where n > 1000 group by 1) b),
    'balances', case when (select portal_type from l) = 'accountant' then (
      select coalesce(jsonb_agg(jsonb_build_object('code', code, 'name', name, 'debit', greatest(rest, 0), 'credit', greatest(-rest, 0))
        order by code, name), '[]')
      from held where rest <> 0) end,
    'balance_day', (select (month + interval '1 month')::date - 1 from span), 'balance_from', (select year from span))
$$;

select app.offer('public.ledgra_portal_papers(uuid)', 'service_role');
set check_function_bodies = on;
-- End of the functions.

create trigger tell_of_unsent_invoice after update of status on public.due_work
  for each row when (new.status = 'failed' and old.status <> 'failed' and new.kind = 'fiscora-mail-invoice')
  execute function app.tell_of_unsent_invoice();
