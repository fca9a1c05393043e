-- A statement's movements and both parties, as it told them.
alter table public.ledgra_customer_statements add column told jsonb;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.ledgra_make_statements(
  p_company_id uuid, p_contact_id uuid, p_from date, p_to date, p_message text default null, p_id uuid default null
) returns uuid[] language plpgsql security definer set search_path = '' as $$
declare
  v record;
  s public.ledgra_customer_statements;
  v_ids uuid[] := '{}';
  v_row jsonb;
begin
  perform app.require_finance(p_company_id, 'sales.edit');
  perform app.lock_books(p_company_id);
  if p_to < p_from then
    raise exception 'Period start must be on or before period end.' using errcode = '23514';
  elsif not exists (select from public.ledgra_contacts where id = p_contact_id and company_id = p_company_id) then
    raise exception 'Customer not found' using errcode = 'PT404';
  end if;
  if p_id is not null then
    select * into s from public.ledgra_customer_statements where id = p_id and company_id = p_company_id and contact_id = p_contact_id;
    if s.id is null then raise exception 'Statement not found' using errcode = 'PT404'; end if;
  end if;
  for v in
    with moves as (select * from app.customer_moves(p_contact_id) where date <= p_to),
    open as (select currency, invoice_id, sum(amount) as rest from moves group by 1, 2 having sum(amount) > 0),
    aged as (select o.currency, o.rest, p_to - i.due_date as late from open o join public.ledgra_invoices i on i.id = o.invoice_id),
    buckets as (
      select currency, jsonb_build_object('current', coalesce(sum(rest) filter (where late <= 0), 0),
        '30', coalesce(sum(rest) filter (where late between 1 and 30), 0), '60', coalesce(sum(rest) filter (where late between 31 and 60), 0),
        '90', coalesce(sum(rest) filter (where late between 61 and 90), 0), '120plus', coalesce(sum(rest) filter (where late > 90), 0)) as aging
      from aged group by 1),
    sums as (
      select currency, coalesce(sum(amount) filter (where date < p_from), 0) as forward,
        coalesce(sum(amount) filter (where date >= p_from and what in ('invoice', 'void')), 0) as invoiced,
        coalesce(-sum(amount) filter (where date >= p_from and what not in ('invoice', 'void')), 0) as paid,
        sum(amount) as closing, bool_or(date >= p_from) as has_moved
      from moves group by 1)
    select sums.*, aging from sums left join buckets using (currency)
    where (has_moved or closing <> 0 or currency = s.currency) and (s.id is null or currency = s.currency)
    union all
    -- Someone without any movement gets a statement that says so.
    select coalesce(s.currency, c.currency, b.base_currency), 0, 0, 0, 0, false, null
    from public.ledgra_contacts c join public.ledgra_companies b on b.id = c.company_id
    where c.id = p_contact_id and not exists (select from moves where s.id is null or currency = s.currency)
    order by 1
  loop
    v_row := jsonb_build_object('contact_id', p_contact_id, 'company_id', p_company_id, 'period_start', p_from, 'period_end', p_to,
      'currency', v.currency, 'balance_forward', v.forward, 'total_invoiced', v.invoiced, 'total_paid', v.paid, 'closing_balance', v.closing,
      'aging', v.aging) || case when p_message is not null then jsonb_build_object('message', p_message) else '{}' end;
    v_ids := v_ids || app.write_row('ledgra_customer_statements', v_row || case when s.id is not null then jsonb_build_object('id', s.id)
      else jsonb_build_object('status', 'issued', 'statement_number', app.next_number(p_company_id, 'statement', 'ST')) end);
  end loop;
  update public.ledgra_customer_statements u set told = app.statement_activity(u) where id = any (v_ids);
  return v_ids;
end $$;

select app.offer('public.ledgra_make_statements(uuid,uuid,date,date,text,uuid)', 'authenticated');

create or replace function public.ledgra_statement(p_id uuid) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  s public.ledgra_customer_statements;
  v_told jsonb;
begin
  select * into s from public.ledgra_customer_statements where id = p_id;
  if auth.uid() is not null then perform app.require_finance(s.company_id, 'sales.view'); end if;
  v_told := coalesce(s.told, app.statement_activity(s));
  return v_told || jsonb_build_object('statement', to_jsonb(s) - 'told',
    'company', (select to_jsonb(c) || (v_told -> 'company') from public.ledgra_companies c where id = s.company_id),
    'contact', (select to_jsonb(c) || (v_told -> 'contact') from public.ledgra_contacts c where id = s.contact_id));
end $$;

select app.offer('public.ledgra_statement(uuid)', 'authenticated');

create or replace function app.statement_activity(s public.ledgra_customer_statements) returns jsonb
language sql stable security definer set search_path = '' as $$
  select to_jsonb(p) || jsonb_build_object(
    -- What the customer could still set off at its end, and isn't part of what their invoices come to.
    'credit', (select coalesce(sum(rest), 0) from (
      select amount_remaining + (select coalesce(sum(amount), 0) from public.ledgra_credit_uses where credit_note_id = c.id and date > s.period_end) as rest,
        currency, issue_date from public.ledgra_credit_notes c where contact_id = s.contact_id and status not in ('draft', 'void')
      union all
      select amount_remaining + (select coalesce(sum(amount), 0) from public.ledgra_credit_uses where retainer_id = r.id and date > s.period_end),
        currency, issue_date from public.ledgra_retainers r where contact_id = s.contact_id and status not in ('draft', 'void')
    ) open where currency = s.currency and issue_date <= s.period_end),
    'moves', (select coalesce(jsonb_agg(to_jsonb(m) order by date, sort, number collate "C"), '[]') from app.customer_moves(s.contact_id) m
      where m.currency = s.currency and m.date between s.period_start and s.period_end))
  from app.parties_of(s.company_id, s.contact_id) p
$$;

create or replace function app.settle(p_kind text, p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_paid numeric;
  v_day date;
begin
  if p_kind = 'invoice' then
    select max(date) into v_day from (select payment_date as date from public.ledgra_invoice_payments where invoice_id = p_id
      union all select date from public.ledgra_credit_uses where invoice_id = p_id) settled;
    select coalesce((select sum(amount) from public.ledgra_invoice_payments where invoice_id = p_id), 0)
      + coalesce((select sum(amount) from public.ledgra_credit_uses where invoice_id = p_id), 0)
      + coalesce((select paid_before from public.ledgra_invoices where id = p_id), 0) into v_paid;
    update public.ledgra_invoices set amount_paid = least(v_paid, total),
      status = case when total - v_paid <= app.smallest_amount(currency) / 2 then 'paid' when v_paid > app.smallest_amount(currency) / 2 then 'partial' when status = 'viewed' then status else 'sent' end,
      -- Whoever sold it earns their share in the month of the payment, whenever that is written up.
      paid_at = case when total - v_paid <= app.smallest_amount(currency) / 2 then coalesce(v_day::timestamp at time zone 'utc', paid_at, now()) end
    where id = p_id;
  else
    select coalesce((select sum(amount) from public.ledgra_bill_payments where bill_id = p_id), 0)
      + coalesce((select sum(amount) from public.ledgra_credit_uses where bill_id = p_id), 0)
      + coalesce((select paid_before from public.ledgra_bills where id = p_id), 0) into v_paid;
    update public.ledgra_bills set amount_paid = least(v_paid, total),
      status = case when total - v_paid <= app.smallest_amount(currency) / 2 then 'paid' when v_paid > app.smallest_amount(currency) / 2 then 'partial' else 'awaiting_payment' end
    where id = p_id;
  end if;
end $$;

create or replace function app.voided_later(p_company_id uuid, p_kind text, p_from date, p_to date)
returns table (id uuid, date date, contact_id uuid, total numeric) language sql stable security definer set search_path = '' as $$
  select d.id, d.date, d.contact_id, round(d.total / coalesce(d.rate, 1), app.booked_digits(c.base_currency)) from (
    select id, issue_date as date, contact_id, journal_entry_id, total, exchange_rate as rate from public.ledgra_invoices
    where p_kind = 'invoice' and company_id = p_company_id and status = 'void' and issue_date < p_from
    union all
    select id, issue_date, contact_id, journal_entry_id, total, exchange_rate from public.ledgra_bills
    where p_kind = 'bill' and company_id = p_company_id and status = 'void' and issue_date < p_from
  ) d join public.ledgra_companies c on c.id = p_company_id
  where app.voided_on(d.journal_entry_id) between p_from and coalesce(p_to, 'infinity')
$$;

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
      select kind, month, count(*), sum(total) as total, sum(base_open) as due
      from (values ('invoice'), ('bill')) k (kind)
      cross join (values ('prior', v_prior, v_start - 1), ('current', v_start, v_end)) m (month, first, last)
      -- Both are read once for each month, not for each document.
      cross join lateral (
        select d.status, d.total, o.base_open from app.reported_documents(p_company_id, kind, first, last) d
        left join app.owed_on(kind, p_company_id, last) o on o.id = d.id) found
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

select app.offer('public.ledgra_executive_summary(uuid,integer,integer)', 'authenticated');

create or replace function public.ledgra_tax_by_rate(p_company_id uuid, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with lines as (
      select tax_rate_id, amount as out_base, tax as out_tax, 0::numeric as in_base, 0::numeric as in_tax
      from app.reported_lines(p_company_id, 'invoice', p_from, p_to) where status not in ('void', 'cancelled')
      union all
      select tax_rate_id, 0, 0, amount, tax from app.reported_lines(p_company_id, 'bill', p_from, p_to) where status <> 'void'
      union all
      -- What was voided after its own period is taken off in that of its voiding, as in the returns.
      select l.tax_rate_id, case kind when 'invoice' then -l.amount else 0 end, case kind when 'invoice' then -l.tax else 0 end,
        case kind when 'bill' then -l.amount else 0 end, case kind when 'bill' then -l.tax else 0 end
      from (values ('invoice'), ('bill')) k (kind)
      cross join lateral (select array_agg(id) as ids, coalesce(min(date), 'infinity') as first, max(date) as last
        from app.voided_later(p_company_id, kind, p_from, p_to)) d
      cross join lateral app.reported_lines(p_company_id, kind, d.first, d.last) l where l.document_id = any (d.ids)
    )
    select coalesce(jsonb_agg(r order by "outputTax" desc, name), '[]') from (
      select l.tax_rate_id as id, coalesce(t.name, 'No Tax') as name, coalesce(t.rate, 0) as rate, t.region,
        sum(out_base) as "outputBase", sum(out_tax) as "outputTax", sum(in_base) as "inputBase", sum(in_tax) as "inputTax"
      from lines l left join public.ledgra_tax_rates t on t.id = l.tax_rate_id group by 1, 2, 3, 4) r);
end $$;

select app.offer('public.ledgra_tax_by_rate(uuid,date,date)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
