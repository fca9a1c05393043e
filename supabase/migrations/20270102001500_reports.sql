-- What the finance reports ask: every figure is summed here, over all rows, in the company's currency.

create function app.require_reports(p_company_id uuid) returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  if not p_company_id = any (app.my_finance_companies('reports.view') || app.my_finance_companies('accounting.view')) then
    raise exception 'Your role in this company doesn''t allow this.' using errcode = '42501';
  end if;
end $$;

-- ---------------------------------------------------------------- the lines behind a figure

-- What was posted to some accounts, oldest first, with the balance after each line since the first day.
-- `p_where` narrows it to a dimension, contact or project; an empty text there means lines without one.
-- One call gives so many lines after an offset, and always the totals of all.
create function public.ledgra_account_lines(
  p_company_id uuid, p_account_ids uuid[], p_from date default null, p_to date default null,
  p_where jsonb default '{}', p_offset int default 0, p_limit int default 1000
) returns json language plpgsql stable security definer set search_path = '' as $$
declare v_answer json;
begin
  perform app.require_finance(p_company_id, 'accounting.view');
  with found as materialized (
    select l.id, l.position, l.account_id, l.base_debit as debit, l.base_credit as credit, l.description as own,
      e.id as entry_id, e.date, e.entry_number, e.description, e.source_type, e.source_id, e.posted_at
    from public.ledgra_journal_lines l
    join public.ledgra_journal_entries e on e.id = l.journal_entry_id
    where l.account_id = any (p_account_ids) and e.company_id = p_company_id and e.is_posted
      and (p_from is null or e.date >= p_from) and (p_to is null or e.date <= p_to)
      and (p_where = '{}' or (
        (not p_where ? 'class_id' or l.class_id is not distinct from nullif(p_where ->> 'class_id', '')::uuid)
        and (not p_where ? 'cost_center_id' or l.cost_center_id is not distinct from nullif(p_where ->> 'cost_center_id', '')::uuid)
        and (not p_where ? 'location_id' or l.location_id is not distinct from nullif(p_where ->> 'location_id', '')::uuid)
        and (not p_where ? 'project_id' or l.project_id is not distinct from nullif(p_where ->> 'project_id', '')::uuid)
        and (not p_where ? 'contact_id' or l.contact_id is not distinct from nullif(p_where ->> 'contact_id', '')::uuid)))
  ), ordered as (
    select f.*, row_number() over w as n, sum(debit - credit) over w as balance
    from found f window w as (order by date, posted_at, length(entry_number), entry_number, position, id rows unbounded preceding)
  )
  select json_build_object(
    'count', (select count(*) from found),
    'debit', (select coalesce(sum(debit), 0) from found),
    'credit', (select coalesce(sum(credit), 0) from found),
    'lines', (
      select coalesce(json_agg(json_build_object('id', id, 'date', date, 'entry_id', entry_id,
        'entry_number', entry_number, 'source_type', source_type, 'source_id', source_id,
        'description', coalesce(nullif(own, ''), description, ''), 'account_id', account_id, 'debit', debit,
        'credit', credit, 'balance', balance) order by n), '[]')
      from ordered where n > p_offset and n <= p_offset + p_limit))
  into v_answer;
  return v_answer;
end $$;
select app.offer('public.ledgra_account_lines(uuid, uuid[], date, date, jsonb, int, int)', 'authenticated');

-- How many lines each account had in a period, and what they came to.
create function public.ledgra_ledger_totals(p_company_id uuid, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    select coalesce(jsonb_agg(jsonb_build_object('account_id', id, 'count', count, 'debit', debit, 'credit', credit)), '[]')
    from (
      select l.account_id as id, count(*), sum(l.base_debit) as debit, sum(l.base_credit) as credit
      from public.ledgra_journal_entries e join public.ledgra_journal_lines l on l.journal_entry_id = e.id
      where e.company_id = p_company_id and e.is_posted
        and (p_from is null or e.date >= p_from) and (p_to is null or e.date <= p_to)
      group by 1
    ) accounts);
end $$;
select app.offer('public.ledgra_ledger_totals(uuid, date, date)', 'authenticated');

-- ---------------------------------------------------------------- invoices, bills and expenses

-- Documents of a kind past their drafts, in the company's currency at their own rate. What is due of them is
-- what the receivables and payables hold for them, to the cent.
create function app.reported_documents(p_company_id uuid, p_kind text, p_from date default null, p_to date default null)
returns table (
  id uuid, number text, contact_id uuid, date date, due_date date, status text, created_by uuid, entry_id uuid,
  rate numeric, digits int, total numeric, paid numeric, due numeric
) language sql stable security definer set search_path = '' as $$
  with documents as (
    select id, invoice_number as number, contact_id, issue_date, due_date, status, created_by, journal_entry_id,
      coalesce(exchange_rate, 1) as rate, total, amount_paid, amount_due
    from public.ledgra_invoices where p_kind = 'invoice' and company_id = p_company_id and status <> 'draft'
      and (p_from is null or issue_date >= p_from) and (p_to is null or issue_date <= p_to)
    union all
    select id, bill_number, contact_id, issue_date, due_date, status, created_by, journal_entry_id,
      coalesce(exchange_rate, 1), total, amount_paid, amount_due
    from public.ledgra_bills where p_kind = 'bill' and company_id = p_company_id and status <> 'draft'
      and (p_from is null or issue_date >= p_from) and (p_to is null or issue_date <= p_to)
  )
  select d.id, number, contact_id, issue_date, due_date, status, created_by, journal_entry_id, rate, c.digits,
    round(total / rate, c.digits), round(amount_paid / rate, c.digits),
    round((amount_paid + amount_due) / rate, c.digits) - round(amount_paid / rate, c.digits)
  from documents d, (select app.booked_digits(base_currency) as digits from public.ledgra_companies where id = p_company_id) c
$$;

create function app.reported_lines(p_company_id uuid, p_kind text, p_from date default null, p_to date default null)
returns table (document_id uuid, status text, item_id uuid, project_id uuid, tax_rate_id uuid, amount numeric, tax numeric)
language sql stable security definer set search_path = '' as $$
  with lines as (
    select invoice_id as parent, item_id, project_id, tax_rate_id, amount, tax_amount
    from public.ledgra_invoice_lines where p_kind = 'invoice' and company_id = p_company_id
    union all
    select bill_id, item_id, project_id, tax_rate_id, amount, tax_amount
    from public.ledgra_bill_lines where p_kind = 'bill' and company_id = p_company_id
  )
  select d.id, d.status, l.item_id, l.project_id, l.tax_rate_id, round(l.amount / d.rate, d.digits), round(l.tax_amount / d.rate, d.digits)
  from app.reported_documents(p_company_id, p_kind, p_from, p_to) d join lines l on l.parent = d.id
$$;

create function app.reported_expenses(p_company_id uuid, p_from date default null, p_to date default null)
returns table (
  id uuid, date date, description text, status text, contact_id uuid, category_account_id uuid, submitted_by uuid,
  project_id uuid, entry_id uuid, amount numeric
) language sql stable security definer set search_path = '' as $$
  select e.id, date, description, status, contact_id, category_account_id, submitted_by, project_id, journal_entry_id,
    round(amount / coalesce(exchange_rate, 1), app.booked_digits(c.base_currency))
  from public.ledgra_expenses e join public.ledgra_companies c on c.id = e.company_id
  where e.company_id = p_company_id and (p_from is null or date >= p_from) and (p_to is null or date <= p_to)
$$;

-- How a person is called; someone without a name or address by the beginning of their id.
create function app.person_label(p_user_id uuid) returns text language sql stable security definer set search_path = '' as $$
  select coalesce(
    (select coalesce(nullif(trim(display_name), ''), email) from public.profiles where user_id = p_user_id),
    left(p_user_id::text, 8))
$$;

-- Who and what the invoices or bills of a period were for. Those that became void count too.
create function public.ledgra_document_breakdown(p_company_id uuid, p_kind text, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with documents as materialized (select * from app.reported_documents(p_company_id, p_kind, p_from, p_to))
    select jsonb_build_object(
      'contacts', (
        select coalesce(jsonb_agg(g order by total desc, name), '[]') from (
          select d.contact_id as id, coalesce(c.name, 'Unassigned') as name, sum(total) as total, sum(paid) as paid,
            sum(due) as due, count(*) as documents
          from documents d left join public.ledgra_contacts c on c.id = d.contact_id group by 1, 2) g),
      'items', (
        select coalesce(jsonb_agg(g order by total desc, name), '[]') from (
          select l.item_id as id, coalesce(i.name, 'Uncategorized') as name, sum(l.amount) as total, count(*)
          from app.reported_lines(p_company_id, p_kind, p_from, p_to) l
          left join public.ledgra_items i on i.id = l.item_id group by 1, 2) g),
      'people', (
        select coalesce(jsonb_agg(jsonb_build_object('id', id, 'name', coalesce(app.person_label(id), 'Unassigned'),
          'total', total, 'documents', documents) order by total desc), '[]')
        from (select created_by as id, sum(total) as total, count(*) as documents from documents group by 1) g)));
end $$;
select app.offer('public.ledgra_document_breakdown(uuid, text, date, date)', 'authenticated');

create function public.ledgra_expense_breakdown(p_company_id uuid, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with expenses as materialized (select * from app.reported_expenses(p_company_id, p_from, p_to))
    select jsonb_build_object(
      'categories', (
        select coalesce(jsonb_agg(g order by total desc, name), '[]') from (
          select a.id, coalesce(a.name, 'Uncategorized') as name, sum(amount) as total, count(*)
          from expenses e left join public.ledgra_accounts a on a.id = e.category_account_id group by 1, 2) g),
      'employees', (
        select coalesce(jsonb_agg(jsonb_build_object('id', id, 'name', coalesce(app.person_label(id), 'Unassigned'),
          'total', total, 'count', count) order by total desc), '[]')
        from (select submitted_by as id, sum(amount) as total, count(*) from expenses group by 1) g),
      'projects', (
        select coalesce(jsonb_agg(g order by total desc, name), '[]') from (
          select p.id, coalesce(p.name, 'No Project') as name, sum(amount) as total, count(*)
          from expenses e left join public.ledgra_projects p on p.id = e.project_id group by 1, 2) g)));
end $$;
select app.offer('public.ledgra_expense_breakdown(uuid, date, date)', 'authenticated');

-- What projects earned and cost. Time that is billed costs nothing of its own.
create function public.ledgra_project_profits(p_company_id uuid, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with amounts as (
      select project_id, amount as revenue, 0::numeric as cost, 0::numeric as hours
      from app.reported_lines(p_company_id, 'invoice', p_from, p_to) where project_id is not null
      union all
      select project_id, 0, amount, 0 from app.reported_lines(p_company_id, 'bill', p_from, p_to) where project_id is not null
      union all
      select project_id, 0, amount, 0 from app.reported_expenses(p_company_id, p_from, p_to) where project_id is not null
      union all
      select project_id, 0, case when is_billable then 0 else hours * rate end, hours from public.ledgra_time_entries
      where company_id = p_company_id and (p_from is null or date >= p_from) and (p_to is null or date <= p_to)
    ), sums as (
      select project_id, sum(revenue) as revenue, sum(cost) as cost, sum(hours) as hours from amounts group by 1
    )
    select coalesce(jsonb_agg(r order by profit desc, name), '[]') from (
      select p.id, p.name, p.status, p.budget, coalesce(revenue, 0) as revenue, coalesce(cost, 0) as cost,
        coalesce(hours, 0) as hours, coalesce(revenue - cost, 0) as profit
      from public.ledgra_projects p left join sums s on s.project_id = p.id where p.company_id = p_company_id) r);
end $$;
select app.offer('public.ledgra_project_profits(uuid, date, date)', 'authenticated');

-- ---------------------------------------------------------------- tax

-- What each supplier billed in a period, for the lists that tax offices ask for.
create function public.ledgra_billed_vendors(p_company_id uuid, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    select coalesce(jsonb_agg(v order by total desc, name), '[]') from (
      select c.id as "contactId", c.name, nullif(trim(c.tax_id), '') as "taxId", sum(d.total) as total, count(*) as bills
      from app.reported_documents(p_company_id, 'bill', p_from, p_to) d
      join public.ledgra_contacts c on c.id = d.contact_id and c.contact_type in ('vendor', 'both')
      where d.status <> 'void' group by c.id) v);
end $$;
select app.offer('public.ledgra_billed_vendors(uuid, date, date)', 'authenticated');

create function public.ledgra_tax_by_rate(p_company_id uuid, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with lines as (
      select tax_rate_id, amount as out_base, tax as out_tax, 0::numeric as in_base, 0::numeric as in_tax
      from app.reported_lines(p_company_id, 'invoice', p_from, p_to) where status not in ('void', 'cancelled')
      union all
      select tax_rate_id, 0, 0, amount, tax from app.reported_lines(p_company_id, 'bill', p_from, p_to) where status <> 'void'
    )
    select coalesce(jsonb_agg(r order by "outputTax" desc, name), '[]') from (
      select l.tax_rate_id as id, coalesce(t.name, 'No Tax') as name, coalesce(t.rate, 0) as rate, t.region,
        sum(out_base) as "outputBase", sum(out_tax) as "outputTax", sum(in_base) as "inputBase", sum(in_tax) as "inputTax"
      from lines l left join public.ledgra_tax_rates t on t.id = l.tax_rate_id group by 1, 2, 3, 4) r);
end $$;
select app.offer('public.ledgra_tax_by_rate(uuid, date, date)', 'authenticated');

-- ---------------------------------------------------------------- stock

-- What is in stock is worth what its movements were: the inventory accounts hold the same.
create function public.ledgra_inventory_valuation(p_company_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    select coalesce(jsonb_agg(r order by "valueCost" desc, name), '[]') from (
      select i.id, i.name, i.sku, i.quantity_on_hand as quantity, i.cost_price as "unitCost", i.unit_price as "unitPrice",
        coalesce(s.value, i.quantity_on_hand * i.cost_price) as "valueCost", i.quantity_on_hand * i.unit_price as "valueRetail",
        case when i.unit_price > 0 then (i.unit_price - i.cost_price) / i.unit_price * 100 else 0 end as margin,
        coalesce(i.quantity_on_hand <= i.reorder_point, false) as "lowStock"
      from public.ledgra_items i
      left join (select item_id, sum(value) as value from public.ledgra_stock_locations where company_id = p_company_id group by 1) s
        on s.item_id = i.id
      where i.company_id = p_company_id and i.is_active and i.track_inventory) r);
end $$;
select app.offer('public.ledgra_inventory_valuation(uuid)', 'authenticated');

-- ---------------------------------------------------------------- who owes what, for how long

create function app.days_late(p_due_date date, p_today date) returns int language sql immutable set search_path = '' as $$
  select greatest(p_today - p_due_date, 0)
$$;

create function public.ledgra_aging(p_company_id uuid, p_kind text, p_today date default (now() at time zone 'utc')::date)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    select coalesce(jsonb_agg(r order by total desc, "contactName"), '[]') from (
      select d.contact_id as "contactId", coalesce(c.name, 'Unassigned') as "contactName",
        coalesce(sum(due) filter (where late = 0), 0) as current,
        coalesce(sum(due) filter (where late between 1 and 30), 0) as days30,
        coalesce(sum(due) filter (where late between 31 and 60), 0) as days60,
        coalesce(sum(due) filter (where late between 61 and 90), 0) as days90,
        coalesce(sum(due) filter (where late > 90), 0) as over90,
        sum(due) as total
      from app.reported_documents(p_company_id, p_kind) d
      cross join lateral (select app.days_late(d.due_date, p_today) as late) l
      left join public.ledgra_contacts c on c.id = d.contact_id
      where d.due <> 0 group by 1, 2) r);
end $$;
select app.offer('public.ledgra_aging(uuid, text, date)', 'authenticated');

-- The documents behind a figure of these reports, newest first. `p_where` names what they have in common:
-- contact_id, created_by, submitted_by, category_account_id, item_id, project_id or tax_rate_id, where an empty
-- text means none of it; "valid" leaves out void ones; "open" keeps those that are due, and "late" one span of days.
create function public.ledgra_report_documents(
  p_company_id uuid, p_kind text, p_from date default null, p_to date default null, p_where jsonb default '{}',
  p_today date default (now() at time zone 'utc')::date
) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  v_by_line constant text := (select key from jsonb_object_keys(p_where) key where key in ('item_id', 'project_id', 'tax_rate_id') limit 1);
  v_id constant uuid := nullif(p_where ->> v_by_line, '');
  -- "cost" is whatever a project cost: bills, expenses and time.
  v_kind constant text := case p_kind when 'cost' then 'bill' else p_kind end;
begin
  perform app.require_reports(p_company_id);
  return (
    with found as (
      select case p_kind when 'invoice' then p_kind else 'bill' end as kind, d.id, d.number, d.date, d.status, d.contact_id, d.entry_id,
        case when p_where ? 'open' then d.due when v_by_line is null then d.total else l.amount end as amount
      from app.reported_documents(p_company_id, v_kind, p_from, p_to) d
      left join (
        select document_id, sum(amount) as amount from app.reported_lines(p_company_id, v_kind, p_from, p_to)
        where v_by_line is not null
          and case v_by_line when 'item_id' then item_id when 'project_id' then project_id else tax_rate_id end is not distinct from v_id
        group by 1
      ) l on l.document_id = d.id
      where p_kind <> 'expense' and (v_by_line is null or l.document_id is not null)
        and (not p_where ? 'contact_id' or d.contact_id is not distinct from nullif(p_where ->> 'contact_id', '')::uuid)
        and (not p_where ? 'created_by' or d.created_by is not distinct from nullif(p_where ->> 'created_by', '')::uuid)
        and (not p_where ? 'valid' or d.status not in ('void', 'cancelled'))
        and (not p_where ? 'open' or d.due <> 0)
        and (not p_where ? 'late' or app.days_late(d.due_date, p_today) between (p_where -> 'late' ->> 0)::int and (p_where -> 'late' ->> 1)::int)
      union all
      select 'expense', id, description, date, status, contact_id, entry_id, amount
      from app.reported_expenses(p_company_id, p_from, p_to)
      where p_kind in ('expense', 'cost')
        and (not p_where ? 'category_account_id' or category_account_id is not distinct from nullif(p_where ->> 'category_account_id', '')::uuid)
        and (not p_where ? 'submitted_by' or submitted_by is not distinct from nullif(p_where ->> 'submitted_by', '')::uuid)
        and (not p_where ? 'project_id' or project_id is not distinct from nullif(p_where ->> 'project_id', '')::uuid)
      union all
      select 'time', id, coalesce(nullif(description, ''), 'Time'), date, approval_status, null, null, hours * rate
      from public.ledgra_time_entries
      where p_kind = 'cost' and company_id = p_company_id and project_id = v_id and not is_billable
        and (p_from is null or date >= p_from) and (p_to is null or date <= p_to)
    )
    select jsonb_build_object('total', coalesce(sum(f.amount), 0), 'documents', coalesce(jsonb_agg(jsonb_build_object(
      'kind', f.kind, 'id', f.id, 'number', f.number, 'date', f.date, 'status', f.status, 'name', c.name, 'entry_id', f.entry_id,
      'amount', f.amount) order by f.date desc, f.number desc), '[]'))
    from found f left join public.ledgra_contacts c on c.id = f.contact_id);
end $$;
select app.offer('public.ledgra_report_documents(uuid, text, date, date, jsonb, date)', 'authenticated');

-- ---------------------------------------------------------------- the dashboard

-- What was sold, bought and spent: by currency as documents have it, and together in the company's own.
create function public.ledgra_dashboard_summaries(p_company_id uuid, p_today date default (now() at time zone 'utc')::date)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  v_month constant date := date_trunc('month', p_today);
begin
  perform app.require_reports(p_company_id);
  return (
    with digits as (select app.booked_digits(base_currency) as n from public.ledgra_companies where id = p_company_id),
    invoices as (
      select status, currency, issue_date, total, amount_due, round(total / coalesce(exchange_rate, 1), n) as base,
        round((amount_paid + amount_due) / coalesce(exchange_rate, 1), n) - round(amount_paid / coalesce(exchange_rate, 1), n) as base_due,
        status in ('sent', 'viewed', 'partial', 'overdue', 'paid') as is_issued,
        status in ('sent', 'viewed', 'partial', 'overdue') as is_open, due_date < p_today as is_late
      from public.ledgra_invoices, digits where company_id = p_company_id
    ), bills as (
      select status, currency, total, amount_due, round(total / coalesce(exchange_rate, 1), n) as base,
        round((amount_paid + amount_due) / coalesce(exchange_rate, 1), n) - round(amount_paid / coalesce(exchange_rate, 1), n) as base_due,
        status not in ('draft', 'void', 'voided', 'cancelled') as is_billed,
        status in ('awaiting_payment', 'partial', 'overdue') as is_open, due_date < p_today as is_late
      from public.ledgra_bills, digits where company_id = p_company_id
    ), expenses as (
      select status, currency, amount, round(amount / coalesce(exchange_rate, 1), n) as base, status in ('approved', 'reimbursed') as is_counted
      from public.ledgra_expenses, digits where company_id = p_company_id
    )
    select jsonb_build_object(
      'invoices', (
        select jsonb_build_object(
          'totalBase', coalesce(sum(base) filter (where is_issued), 0),
          'outstandingBase', coalesce(sum(base_due) filter (where is_open), 0),
          'overdueBase', coalesce(sum(base_due) filter (where is_open and is_late), 0),
          'draftCount', count(*) filter (where status = 'draft'), 'count', count(*),
          'thisMonthBase', coalesce(sum(base) filter (where is_issued and issue_date >= v_month), 0),
          'lastMonthBase', coalesce(sum(base) filter (
            where is_issued and issue_date < v_month and issue_date >= v_month - interval '1 month'), 0),
          'totalByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(total) from invoices where is_issued group by 1) c),
          'outstandingByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(amount_due) from invoices where is_open group by 1) c),
          'overdueByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(amount_due) from invoices where is_open and is_late group by 1) c))
        from invoices),
      'bills', (
        select jsonb_build_object(
          'totalBase', coalesce(sum(base) filter (where is_billed), 0),
          'outstandingBase', coalesce(sum(base_due) filter (where is_open), 0),
          'overdueBase', coalesce(sum(base_due) filter (where is_open and is_late), 0),
          'count', count(*), 'billCount', count(*) filter (where is_billed),
          'totalByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(total) from bills where is_billed group by 1) c),
          'outstandingByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(amount_due) from bills where is_open group by 1) c),
          'overdueByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(amount_due) from bills where is_open and is_late group by 1) c))
        from bills),
      'expenses', (
        select jsonb_build_object(
          'totalBase', coalesce(sum(base) filter (where is_counted), 0),
          'pending', count(*) filter (where status = 'pending'), 'count', count(*) filter (where is_counted),
          'totalByCurrency', (select coalesce(jsonb_object_agg(currency, sum), '{}') from (
            select currency, sum(amount) from expenses where is_counted group by 1) c))
        from expenses)));
end $$;
select app.offer('public.ledgra_dashboard_summaries(uuid, date)', 'authenticated');

-- ---------------------------------------------------------------- do the books agree with themselves?

-- Each pair must be equal: debits and credits, what reports read and what was posted, and every control
-- account with the open documents or the stock that it stands for. `account_ids` lead to the lines.
create function public.ledgra_check_books(p_company_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with posted as materialized (
      select account_id, sum(debit) as debit, sum(credit) as credit from app.ledger_sums(p_company_id) group by 1
    ), stock as (
      select distinct coalesce(i.inventory_account_id, app.posting_account(p_company_id, 'inventory')) as id
      from public.ledgra_items i where i.company_id = p_company_id and i.track_inventory
    ), pairs as (
      select 1 as n, 'balance' as key, sum(debit) as booked, sum(credit) as expected, '{}'::uuid[] as account_ids from posted
      union all
      select 2, 'receivables', sum(debit - credit),
        (select sum(due) from app.reported_documents(p_company_id, 'invoice')), array_agg(account_id)
      from posted where account_id = app.posting_account(p_company_id, 'receivables')
      union all
      select 3, 'payables', sum(credit - debit),
        (select sum(due) from app.reported_documents(p_company_id, 'bill')), array_agg(account_id)
      from posted where account_id = app.posting_account(p_company_id, 'payables')
      union all
      select 4, 'inventory', sum(debit - credit),
        (select sum(value) from public.ledgra_stock_locations where company_id = p_company_id), array_agg(account_id)
      from posted where account_id in (select id from stock)
    )
    select jsonb_agg(jsonb_build_object('key', key, 'booked', coalesce(booked, 0), 'expected', coalesce(expected, 0),
      'account_ids', coalesce(account_ids, '{}')) order by n) from pairs);
end $$;
select app.offer('public.ledgra_check_books(uuid)', 'authenticated');
