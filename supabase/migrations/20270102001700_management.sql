-- Budgets, the reports that owners and controllers ask for, and reports of one's own that come by mail.
-- Every figure is summed here, over all rows, in the company's currency.

-- ---------------------------------------------------------------- budgets

create table public.ledgra_budgets (
  like app.finance_record including all,
  name text not null check (trim(name) <> '' and length(trim(name)) <= 120),
  -- A calendar year.
  fiscal_year int not null check (fiscal_year between 1900 and 2999),
  period_type text not null default 'monthly' check (period_type = 'monthly'),
  is_active boolean not null default true
);
select app.tie_finance('public.ledgra_budgets');
select app.protect_finance('public.ledgra_budgets', 'reports.view', 'reports.edit');
select app.audit_finance('public.ledgra_budgets', 'budget');

create table public.ledgra_budget_lines (
  id uuid primary key default gen_random_uuid(),
  company_id uuid not null,
  budget_id uuid not null,
  account_id uuid not null,
  -- The month.
  period int not null check (period between 1 and 12),
  amount numeric not null,
  unique (budget_id, account_id, period),
  -- A plan for an account that is gone plans nothing.
  foreign key (account_id, company_id) references public.ledgra_accounts (id, company_id) on delete cascade
);
create index on public.ledgra_budget_lines (account_id);
select app.tie_finance_lines('public.ledgra_budget_lines', 'budget_id', 'ledgra_budgets');
select app.protect_finance('public.ledgra_budget_lines', 'reports.view', 'reports.edit');

-- Writes the cells that someone changed, all or none; those of others stay. A cell without an amount is emptied.
create function public.ledgra_save_budget_cells(p_budget_id uuid, p_cells jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_company constant uuid := (select company_id from public.ledgra_budgets where id = p_budget_id);
begin
  if v_company is null then raise exception 'This budget no longer exists.' using errcode = 'PT404'; end if;
  perform app.require_finance(v_company, 'reports.edit');
  delete from public.ledgra_budget_lines l using jsonb_to_recordset(p_cells) as c (account_id uuid, period int, amount numeric)
  where l.budget_id = p_budget_id and l.account_id = c.account_id and l.period = c.period and c.amount is null;
  insert into public.ledgra_budget_lines (company_id, budget_id, account_id, period, amount)
  select v_company, p_budget_id, account_id, period, amount
  from jsonb_to_recordset(p_cells) as c (account_id uuid, period int, amount numeric) where amount is not null
  on conflict (budget_id, account_id, period) do update set amount = excluded.amount;
  update public.ledgra_budgets set updated_at = now() where id = p_budget_id;
end $$;
select app.offer('public.ledgra_save_budget_cells(uuid, jsonb)', 'authenticated');

-- What each income and cost account was planned to bring in the budget's year, and what it did.
create function public.ledgra_budget_variance(p_budget_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare v public.ledgra_budgets;
begin
  select * into v from public.ledgra_budgets where id = p_budget_id;
  if v.id is null then raise exception 'This budget no longer exists.' using errcode = 'PT404'; end if;
  perform app.require_reports(v.company_id);
  return (
    select coalesce(jsonb_agg(r), '[]') from (
      select a.id as "accountId", a.code, a.name, a.account_type as type, coalesce(b.amount, 0) as budget,
        coalesce(case a.account_type when 'revenue' then s.credit - s.debit else s.debit - s.credit end, 0) as actual
      from public.ledgra_accounts a
      left join app.ledger_sums(v.company_id, make_date(v.fiscal_year, 1, 1), make_date(v.fiscal_year, 12, 31)) s on s.account_id = a.id
      left join (select account_id, sum(amount) as amount from public.ledgra_budget_lines where budget_id = p_budget_id group by 1) b
        on b.account_id = a.id
      where a.company_id = v.company_id and a.account_type in ('revenue', 'expense')
        and (s.account_id is not null or b.account_id is not null)) r);
end $$;
select app.offer('public.ledgra_budget_variance(uuid)', 'authenticated');

-- ---------------------------------------------------------------- the state of the business

-- Units of a currency for one of the company's. A sum without it would be wrong, so there is none.
create function app.known_rate(p_company_id uuid, p_currency text, p_date date) returns numeric
language plpgsql stable security definer set search_path = '' as $$
declare
  v_rate constant numeric := case
    when p_currency = (select base_currency from public.ledgra_companies where id = p_company_id) then 1
    else app.exchange_rate(p_company_id, p_currency, p_date) end;
begin
  if v_rate is null then
    raise exception 'There is no exchange rate for % on %. Add one under Currencies.', p_currency, p_date using errcode = '23514';
  end if;
  return v_rate;
end $$;

-- A month beside the one before. What is at the bank in other currencies counts at the month's last rate.
create function public.ledgra_executive_summary(p_company_id uuid, p_year int, p_month int) returns jsonb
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
        round(coalesce(sum(amount / rate) filter (where txn_type <> 'credit'), 0), v_digits) as money_out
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
      select round(coalesce(sum(balance / rate), 0), v_digits) as now from banks
    ), closing as (
      select now - coalesce((select money_in - money_out from cash where month = 'later'), 0) as current from balance
    )
    select jsonb_build_object('isEmpty', now = 0 and not exists (select from cash) and not exists (select from results)
      and not exists (select from documents)) || (
      select jsonb_object_agg(m.month, jsonb_build_object(
        'cashIn', coalesce(c.money_in, 0), 'cashOut', coalesce(c.money_out, 0), 'cashMovement', coalesce(c.money_in - c.money_out, 0),
        'closingBalance', case m.month when 'current' then closing.current
          else closing.current - coalesce((select money_in - money_out from cash where month = 'current'), 0) end,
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
select app.offer('public.ledgra_executive_summary(uuid, int, int)', 'authenticated');

-- What came and went on each bank account, in its own currency, counted back from what it holds today.
create function public.ledgra_bank_summary(p_company_id uuid, p_from date default null, p_to date default null) returns jsonb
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
select app.offer('public.ledgra_bank_summary(uuid, date, date)', 'authenticated');

-- Every open invoice or bill that was issued by a day, under whom it is from.
create function public.ledgra_aged_detail(p_company_id uuid, p_kind text, p_as_of date) returns json
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with open as (
      select coalesce(d.contact_id::text, '__none__') as contact_id,
        coalesce(nullif(trim(c.display_name), ''), c.name, '(Unassigned)') as contact_name,
        d.id, coalesce(nullif(d.number, ''), '—') as number, d.date, d.due_date, greatest(p_as_of - d.due_date, 0) as late,
        d.total, d.paid, d.due
      from app.reported_documents(p_company_id, case p_kind when 'ap' then 'bill' else 'invoice' end, null, p_as_of) d
      left join public.ledgra_contacts c on c.id = d.contact_id
      where d.due > 0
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
select app.offer('public.ledgra_aged_detail(uuid, text, date)', 'authenticated');

-- What each customer brought in ("income"), or what went to each supplier, as bills and as expenses.
create function public.ledgra_contact_revenue(p_company_id uuid, p_kind text, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with documents as (
      select contact_id, total, paid, due, 0::numeric as bills, 0::numeric as expenses
      from app.reported_documents(p_company_id, 'invoice', p_from, p_to) where p_kind = 'income' and status not in ('void', 'cancelled')
      union all
      select contact_id, total, 0, 0, total, 0
      from app.reported_documents(p_company_id, 'bill', p_from, p_to) where p_kind <> 'income' and status <> 'void'
      union all
      select contact_id, amount, 0, 0, 0, amount
      from app.reported_expenses(p_company_id, p_from, p_to) where p_kind <> 'income' and status in ('approved', 'reimbursed')
    ), sums as (
      select coalesce(d.contact_id::text, '__none__') as "contactId", coalesce(c.name, 'Unassigned') as name, count(*),
        sum(total) as total, sum(paid) as paid, sum(due) as due, sum(bills) as "billTotal", sum(expenses) as "expenseTotal"
      from documents d left join public.ledgra_contacts c on c.id = d.contact_id group by 1, 2
    )
    select jsonb_build_object('rows', coalesce(jsonb_agg(s order by total desc, name, "contactId"), '[]'), 'grandTotal', coalesce(sum(total), 0))
    from sums s);
end $$;
select app.offer('public.ledgra_contact_revenue(uuid, text, date, date)', 'authenticated');

-- What moved each equity account, and what income and costs added to them (the row without an account).
create function public.ledgra_equity_movements(p_company_id uuid, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with sums as (
      select account_id, credit - debit as opening, 0::numeric as debits, 0::numeric as credits
      from app.ledger_sums(p_company_id, null, p_from - 1) where p_from is not null
      union all
      select account_id, 0, debit, credit from app.ledger_sums(p_company_id, p_from, p_to)
    )
    select jsonb_agg(r) from (
      select case a.account_type when 'equity' then a.id end as "accountId", case a.account_type when 'equity' then a.code end as code,
        case a.account_type when 'equity' then a.name end as name,
        coalesce(sum(opening), 0) as opening, coalesce(sum(debits), 0) as debits, coalesce(sum(credits), 0) as credits
      from public.ledgra_accounts a left join sums s on s.account_id = a.id
      where a.company_id = p_company_id and a.account_type in ('equity', 'revenue', 'expense') group by 1, 2, 3) r);
end $$;
select app.offer('public.ledgra_equity_movements(uuid, date, date)', 'authenticated');

-- ---------------------------------------------------------------- the sales operation

create function app.customer_name(p_contact public.ledgra_contacts) returns text language sql immutable set search_path = '' as $$
  select coalesce(nullif(trim(p_contact.display_name), ''), nullif(trim(p_contact.company_name), ''), p_contact.name)
$$;

create function public.ledgra_commission_summary(p_company_id uuid, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with entries as (
      select e.salesperson_id, e.status, round(e.base_amount / rate, n) as base, round(e.commission_amount / rate, n) as commission
      from public.ledgra_commission_entries e
      left join public.ledgra_invoices i on i.id = e.invoice_id
      cross join lateral (select coalesce(i.exchange_rate, 1) as rate) r
      cross join (select app.booked_digits(base_currency) as n from public.ledgra_companies where id = p_company_id) d
      where e.company_id = p_company_id and (p_from is null or period_start >= p_from) and (p_to is null or period_start <= p_to)
    )
    select coalesce(jsonb_agg(r order by commission_amount desc, name, salesperson_id), '[]') from (
      select e.salesperson_id, coalesce(s.name, 'Unassigned') as name, count(*) as entries, sum(base) as base_amount,
        sum(commission) as commission_amount, coalesce(sum(commission) filter (where e.status = 'pending'), 0) as pending,
        coalesce(sum(commission) filter (where e.status = 'approved'), 0) as approved,
        coalesce(sum(commission) filter (where e.status = 'paid'), 0) as paid
      from entries e left join public.ledgra_salespersons s on s.id = e.salesperson_id group by 1, 2) r);
end $$;
select app.offer('public.ledgra_commission_summary(uuid, date, date)', 'authenticated');

create function public.ledgra_return_reasons(p_company_id uuid, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    select coalesce(jsonb_agg(g order by count desc, reason), '[]') from (
      select coalesce(nullif(trim(r.reason), ''), 'Unspecified') as reason, count(*),
        sum(round(r.refund_amount / coalesce(r.exchange_rate, 1), n)) as refund_amount,
        coalesce(sum(l.units), 0) as units_returned, coalesce(sum(l.restocked), 0) as restocked_units
      from public.ledgra_sales_returns r
      cross join (select app.booked_digits(base_currency) as n from public.ledgra_companies where id = p_company_id) d
      left join (
        select return_id, sum(quantity) as units, sum(quantity) filter (where restock) as restocked
        from public.ledgra_sales_return_lines where company_id = p_company_id group by 1
      ) l on l.return_id = r.id
      where r.company_id = p_company_id and (p_from is null or return_date >= p_from) and (p_to is null or return_date <= p_to)
      group by 1) g);
end $$;
select app.offer('public.ledgra_return_reasons(uuid, date, date)', 'authenticated');

create function public.ledgra_shipping_costs(p_company_id uuid, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  v_base constant text := (select base_currency from public.ledgra_companies where id = p_company_id);
begin
  perform app.require_reports(p_company_id);
  return (
    with shipments as materialized (
      select s.id, s.package_id, s.created_at, nullif(trim(s.carrier), '') as carrier, s.cost, coalesce(s.currency, v_base) as currency,
        (s.created_at at time zone 'utc')::date as day, p.sales_order_id, p.contact_id,
        coalesce(p.sales_order_id::text, 'pkg:' || coalesce(s.package_id, s.id)) as key
      from public.ledgra_shipments s left join public.ledgra_packages p on p.id = s.package_id
      where s.company_id = p_company_id
        and (p_from is null or s.created_at >= p_from::timestamp at time zone 'utc')
        and (p_to is null or s.created_at < (p_to + 1)::timestamp at time zone 'utc')
    ), rates as materialized (
      select currency, day, app.known_rate(p_company_id, currency, day) as rate
      from (select distinct currency, day from shipments where cost <> 0) c
    ), carriers as (
      select key, jsonb_agg(carrier order by first, carrier) as names
      from (select key, carrier, min(created_at) as first from shipments where carrier is not null group by 1, 2) c group by 1
    ), orders as (
      select s.key, s.sales_order_id, min(s.contact_id::text)::uuid as contact_id, count(distinct s.package_id) as packages,
        count(*) as shipments, coalesce(sum(round(s.cost / r.rate, app.booked_digits(v_base))), 0) as total_cost
      from shipments s left join rates r using (currency, day) group by 1, 2
    )
    select coalesce(jsonb_agg(jsonb_build_object('key', g.key, 'sales_order_id', g.sales_order_id, 'order_number', coalesce(o.order_number, '—'),
      'customer_name', coalesce(app.customer_name(c), '—'), 'packages', g.packages, 'shipments', g.shipments, 'total_cost', g.total_cost,
      'currency', v_base, 'carriers', coalesce(n.names, '[]')) order by g.total_cost desc, o.order_number, g.key), '[]')
    from orders g
    left join public.ledgra_sales_orders o on o.id = g.sales_order_id
    left join public.ledgra_contacts c on c.id = coalesce(o.contact_id, g.contact_id)
    left join carriers n on n.key = g.key);
end $$;
select app.offer('public.ledgra_shipping_costs(uuid, date, date)', 'authenticated');

create function public.ledgra_backorder_aging(p_company_id uuid, p_today date default (now() at time zone 'utc')::date)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    select coalesce(jsonb_agg(r order by units_pending desc, item_name, item_id), '[]') from (
      select l.item_id, case when l.item_id is null then '— No item —' else coalesce(i.name, 'Unknown item') end as item_name,
        count(*) as open_lines, sum(units) as units_pending,
        coalesce(sum(units) filter (where late < -3), 0) as upcoming,
        coalesce(sum(units) filter (where late between -3 and 0), 0) as due_soon,
        coalesce(sum(units) filter (where late between 1 and 30), 0) as late_0_30,
        coalesce(sum(units) filter (where late between 31 and 60), 0) as late_31_60,
        coalesce(sum(units) filter (where late > 60), 0) as late_60_plus,
        coalesce(sum(units) filter (where late is null), 0) as no_promise
      from (
        select item_id, backorder_quantity as units, p_today - promise_date as late from public.ledgra_sales_order_lines
        where company_id = p_company_id and backorder_quantity > 0 and backorder_status = 'open'
      ) l left join public.ledgra_items i on i.id = l.item_id group by 1, 2) r);
end $$;
select app.offer('public.ledgra_backorder_aging(uuid, date)', 'authenticated');

-- Customers with customers below them. Their invoices count together, drafts and void ones too.
create function public.ledgra_sub_customers(p_company_id uuid, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with parents as materialized (
      select parent_contact_id as id, count(*) as subs from public.ledgra_contacts
      where company_id = p_company_id and parent_contact_id is not null group by 1
    ), invoices as (
      select coalesce(c.parent_contact_id, c.id) as parent_id, round(i.total / rate, n) as total, round(i.amount_paid / rate, n) as paid,
        round(coalesce(nullif(i.amount_due, 0), i.total - i.amount_paid) / rate, n) as due
      from public.ledgra_invoices i
      join public.ledgra_contacts c on c.id = i.contact_id
      cross join lateral (select coalesce(i.exchange_rate, 1) as rate) r
      cross join (select app.booked_digits(base_currency) as n from public.ledgra_companies where id = p_company_id) d
      where i.company_id = p_company_id and (p_from is null or issue_date >= p_from) and (p_to is null or issue_date <= p_to)
    )
    select jsonb_build_object('parentCount', (select count(*) from parents), 'rows', coalesce(jsonb_agg(r
      order by combined_invoiced desc, parent_name, parent_id), '[]'))
    from (
      select p.id as parent_id, app.customer_name(c) as parent_name, p.subs as sub_count, i.combined_invoiced, i.combined_paid,
        i.combined_outstanding
      from parents p join public.ledgra_contacts c on c.id = p.id
      join (select parent_id, sum(total) as combined_invoiced, sum(paid) as combined_paid, sum(due) as combined_outstanding
        from invoices group by 1) i on i.parent_id = p.id) r);
end $$;
select app.offer('public.ledgra_sub_customers(uuid, date, date)', 'authenticated');

-- ---------------------------------------------------------------- reports of one's own

create function app.readable(p_key text) returns text language sql immutable set search_path = '' as $$
  select upper(left(p_key, 1)) || replace(substr(p_key, 2), '_', ' ')
$$;
create function app.group_of(p_id uuid, p_name text, p_missing text) returns jsonb language sql immutable set search_path = '' as $$
  select jsonb_build_object('key', coalesce(p_id::text, '__none__'), 'label', coalesce(p_name, p_missing))
$$;
create function app.group_of(p_key text) returns jsonb language sql immutable set search_path = '' as $$
  select jsonb_build_object('key', coalesce(p_key, 'unknown'), 'label', app.readable(coalesce(p_key, 'unknown')))
$$;

-- The rows of a source, those that fall in the same groups and month taken together, so that a page can
-- regroup them at once whatever their number.
create function public.ledgra_report_records(
  p_company_id uuid, p_source text, p_from date default null, p_to date default null, p_statuses text[] default '{}',
  p_include_inactive boolean default false, p_include_unposted boolean default false
) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  v_digits constant int := (select app.booked_digits(base_currency) from public.ledgra_companies where id = p_company_id);
  v_all constant boolean := cardinality(p_statuses) = 0;
begin
  -- Due work reads for people whose right it has asked for.
  if auth.role() is distinct from 'service_role' then perform app.require_reports(p_company_id); end if;
  return case
    when p_source in ('invoices', 'bills') then (
      with documents as (
        select contact_id, status, currency, issue_date, coalesce(exchange_rate, 1) as rate, total, subtotal, tax_total, amount_due, amount_paid
        from public.ledgra_invoices where p_source = 'invoices' and company_id = p_company_id
        union all
        select contact_id, status, currency, issue_date, coalesce(exchange_rate, 1), total, subtotal, tax_total, amount_due, amount_paid
        from public.ledgra_bills where p_source = 'bills' and company_id = p_company_id
      ), sums as (
        select contact_id, status, currency, date_trunc('month', issue_date)::date as month, count(*),
          sum(round(total / rate, v_digits)) as total, sum(round(subtotal / rate, v_digits)) as subtotal,
          sum(round(tax_total / rate, v_digits)) as tax_total, sum(round(amount_paid / rate, v_digits)) as paid,
          sum(round((amount_paid + amount_due) / rate, v_digits) - round(amount_paid / rate, v_digits)) as due
        from documents where (p_from is null or issue_date >= p_from) and (p_to is null or issue_date <= p_to)
          and (v_all or status = any (p_statuses)) group by 1, 2, 3, 4
      )
      select coalesce(jsonb_agg(jsonb_build_object('date', month, 'count', count, 'groups', jsonb_build_object(
          'contact', app.group_of(s.contact_id, c.name, case p_source when 'bills' then 'No vendor' else 'No customer' end),
          'status', app.group_of(status), 'currency', jsonb_build_object('key', s.currency, 'label', s.currency)),
        'values', jsonb_build_object('total', total, 'subtotal', subtotal, 'tax_total', tax_total, 'amount_due', due, 'amount_paid', paid))), '[]')
      from sums s left join public.ledgra_contacts c on c.id = s.contact_id)
    when p_source = 'expenses' then (
      with sums as (
        select category_account_id, contact_id, project_id, status, currency, date_trunc('month', date)::date as month, count(*),
          sum(round(amount / coalesce(exchange_rate, 1), v_digits)) as amount,
          sum(round(tax_amount / coalesce(exchange_rate, 1), v_digits)) as tax_amount
        from public.ledgra_expenses where company_id = p_company_id and (p_from is null or date >= p_from)
          and (p_to is null or date <= p_to) and (v_all or status = any (p_statuses)) group by 1, 2, 3, 4, 5, 6
      )
      select coalesce(jsonb_agg(jsonb_build_object('date', month, 'count', count, 'groups', jsonb_build_object(
          'category', app.group_of(s.category_account_id, a.name, 'Uncategorized'), 'vendor', app.group_of(s.contact_id, c.name, 'No vendor'),
          'project', app.group_of(s.project_id, p.name, 'No project'), 'status', app.group_of(s.status),
          'currency', jsonb_build_object('key', s.currency, 'label', s.currency)),
        'values', jsonb_build_object('amount', amount, 'tax_amount', tax_amount))), '[]')
      from sums s left join public.ledgra_accounts a on a.id = s.category_account_id
      left join public.ledgra_contacts c on c.id = s.contact_id left join public.ledgra_projects p on p.id = s.project_id)
    when p_source = 'journal_lines' then (
      with sums as (
        select l.account_id, date_trunc('month', e.date)::date as month, count(*),
          sum(case when e.is_posted then l.base_debit else round(l.debit / coalesce(l.exchange_rate, 1), v_digits) end) as debit,
          sum(case when e.is_posted then l.base_credit else round(l.credit / coalesce(l.exchange_rate, 1), v_digits) end) as credit
        from public.ledgra_journal_entries e join public.ledgra_journal_lines l on l.journal_entry_id = e.id
        where e.company_id = p_company_id and (e.is_posted or p_include_unposted)
          and (p_from is null or e.date >= p_from) and (p_to is null or e.date <= p_to) group by 1, 2
      )
      select coalesce(jsonb_agg(jsonb_build_object('date', month, 'count', count, 'groups', jsonb_build_object(
          'account', app.group_of(s.account_id, concat_ws(' · ', nullif(a.code, ''), a.name), 'Unknown account')),
        'values', jsonb_build_object('debit', debit, 'credit', credit, 'net', debit - credit))), '[]')
      from sums s left join public.ledgra_accounts a on a.id = s.account_id)
    when p_source = 'items' then (
      select coalesce(jsonb_agg(jsonb_build_object('count', count, 'groups', jsonb_build_object(
          'type', app.group_of(item_type), 'active', app.group_of(case when is_active then 'active' else 'inactive' end)),
        'values', jsonb_build_object('qty', qty, 'stock_value', stock_value, 'unit_price', unit_price))), '[]')
      from (
        select item_type, is_active, count(*), sum(quantity_on_hand) as qty, sum(round(quantity_on_hand * cost_price, v_digits)) as stock_value,
          sum(unit_price) as unit_price
        from public.ledgra_items where company_id = p_company_id and (is_active or p_include_inactive) group by 1, 2) s)
    when p_source = 'contacts' then (
      select coalesce(jsonb_agg(jsonb_build_object('count', count, 'groups', jsonb_build_object(
          'type', app.group_of(contact_type), 'active', app.group_of(case when is_active then 'active' else 'inactive' end),
          'currency', jsonb_build_object('key', coalesce(currency, '?'), 'label', coalesce(currency, 'Unknown'))),
        'values', jsonb_build_object('outstanding', outstanding))), '[]')
      from (
        select contact_type, is_active, currency, count(*), sum(outstanding_balance) as outstanding
        from public.ledgra_contacts where company_id = p_company_id and (is_active or p_include_inactive) group by 1, 2, 3) s)
  end;
end $$;
select app.offer('public.ledgra_report_records(uuid, text, date, date, text[], boolean, boolean)', 'authenticated');

create table public.ledgra_custom_reports (
  like app.finance_record including all,
  name text not null check (trim(name) <> ''),
  -- The source, grouping, measure, period and filters, as src/lib/reports/customReport.ts reads them.
  config jsonb not null check (jsonb_typeof(config) = 'object'),
  frequency text not null default 'off' check (frequency in ('off', 'daily', 'weekly', 'monthly')),
  email text not null default '',
  next_run_at timestamptz,
  -- The run whose letter is under way.
  pending_run_at timestamptz,
  last_sent_at timestamptz,
  last_error text
);
select app.tie_finance('public.ledgra_custom_reports');
select app.protect_finance('public.ledgra_custom_reports', 'reports.view', 'reports.edit');
select app.audit_finance('public.ledgra_custom_reports', 'custom_report', 'accounting',
  '{next_run_at,pending_run_at,last_sent_at,last_error}');
-- When a report goes out is the database's to say.
revoke insert, update on public.ledgra_custom_reports from authenticated;
grant insert (id, company_id, name, config, frequency, email) on public.ledgra_custom_reports to authenticated;
grant update (name, config, frequency, email) on public.ledgra_custom_reports to authenticated;

-- Whether an address is that of someone who may see a company's reports.
create function app.reads_reports(p_company_id uuid, p_email text) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_may boolean := false;
  v_claims text := current_setting('request.jwt.claims', true);
begin
  for v in
    select u.id, u.email from public.ledgra_companies c
    join public.workspace_members m on m.workspace_id = c.workspace_id
    join auth.users u on u.id = m.user_id
    where c.id = p_company_id and lower(u.email) = lower(trim(p_email))
  loop
    -- The rule that holds on the page, asked for this person.
    perform set_config('request.jwt.claims', jsonb_build_object('sub', v.id, 'email', v.email, 'role', 'authenticated')::text, true);
    v_may := v_may or p_company_id = any (app.my_finance_companies('reports.view') || app.my_finance_companies('accounting.view'));
  end loop;
  perform set_config('request.jwt.claims', coalesce(v_claims, ''), true);
  return v_may;
end $$;

-- The next six in the morning by the company's clock: any day's, a Monday's, or that of a month's first day.
create function app.next_report_run(p_company_id uuid, p_frequency text) returns timestamptz
language plpgsql stable security definer set search_path = '' as $$
declare
  v_zone constant text := coalesce((select z.name from public.ledgra_companies c
    join pg_catalog.pg_timezone_names z on z.name = c.settings #>> '{locale,timezone}' where c.id = p_company_id), 'UTC');
  v_now constant timestamp := now() at time zone v_zone;
  v_unit constant text := case p_frequency when 'daily' then 'day' when 'weekly' then 'week' else 'month' end;
  v_next timestamp := date_trunc(v_unit, v_now) + interval '6 hours';
begin
  if v_next <= v_now then v_next := v_next + ('1 ' || v_unit)::interval; end if;
  return v_next at time zone v_zone;
end $$;

create function app.plan_custom_report() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'UPDATE' and new.frequency = old.frequency and new.email = old.email then return new; end if;
  new.pending_run_at := null;
  new.last_error := null;
  new.next_run_at := null;
  if new.frequency = 'off' then return new; end if;
  if not app.reads_reports(new.company_id, new.email) then
    raise exception 'Reports go only to people who may see them. Nobody with this address may see those of this company.'
      using errcode = '23514';
  end if;
  new.next_run_at := app.next_report_run(new.company_id, new.frequency);
  return new;
end $$;
create trigger plan before insert or update on public.ledgra_custom_reports
  for each row execute function app.plan_custom_report();

create function app.await_custom_report() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('fiscora-report', jsonb_build_object('report_id', new.id, 'run_at', new.next_run_at), new.next_run_at,
    format('%s %s', new.id, extract(epoch from new.next_run_at)));
  return null;
end $$;
create trigger await after insert or update on public.ledgra_custom_reports for each row
  when (new.next_run_at is not null) execute function app.await_custom_report();

-- Begins a run: the next one is planned first, so that a letter that fails doesn't end the schedule. Gives
-- nothing for a run that was sent, called off or put elsewhere, or whose reader may not see it any more.
create function public.ledgra_begin_report(p_report_id uuid, p_run_at timestamptz) returns setof public.ledgra_custom_reports
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_custom_reports;
begin
  select * into v from public.ledgra_custom_reports where id = p_report_id for update;
  if v.next_run_at = p_run_at then
    update public.ledgra_custom_reports
    set pending_run_at = p_run_at, next_run_at = app.next_report_run(company_id, frequency) where id = p_report_id;
  elsif v.pending_run_at is distinct from p_run_at then
    return;
  end if;
  if not app.reads_reports(v.company_id, v.email) then
    update public.ledgra_custom_reports
    set pending_run_at = null, last_error = 'This address may not see the reports of this company any more.' where id = p_report_id;
    return;
  end if;
  return query select * from public.ledgra_custom_reports where id = p_report_id;
end $$;
select app.offer('public.ledgra_begin_report(uuid, timestamptz)', 'service_role');
