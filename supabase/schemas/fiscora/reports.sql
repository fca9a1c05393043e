create or replace function app.group_of(p_id uuid, p_name text, p_missing text) returns jsonb language sql immutable set search_path = '' as $$
  select jsonb_build_object('key', coalesce(p_id::text, '__none__'), 'label', coalesce(p_name, p_missing))
$$;

create or replace function app.group_of(p_key text) returns jsonb language sql immutable set search_path = '' as $$
  select jsonb_build_object('key', coalesce(p_key, 'unknown'), 'label', app.readable(coalesce(p_key, 'unknown')))
$$;

create or replace function app.plan_custom_report() returns trigger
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

create or replace function app.await_custom_report() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('fiscora-report', jsonb_build_object('report_id', new.id, 'run_at', new.next_run_at), new.next_run_at,
    format('%s %s', new.id, extract(epoch from new.next_run_at)));
  return null;
end $$;

-- Begins a run: the next one is planned first, so that a letter that fails doesn't end the schedule. Gives
-- nothing for a run that was sent, called off or put elsewhere, or whose reader may not see it any more.
create or replace function public.ledgra_begin_report(p_report_id uuid, p_run_at timestamptz) returns setof public.ledgra_custom_reports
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
select app.offer('public.ledgra_begin_report(uuid,timestamp with time zone)', 'service_role');

create or replace function public.ledgra_sums(p_company_id uuid, p_from date default null, p_to date default null, p_by text[] default '{}')
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (select coalesce(jsonb_agg(s), '[]') from app.ledger_sums(p_company_id, p_from, p_to, p_by) s);
end $$;
select app.offer('public.ledgra_sums(uuid,date,date,text[])', 'authenticated');

-- Plans the next look at a company's books.
create or replace function app.plan_watch(p_company_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_next timestamptz;
begin
  if not app.has_finance_company(p_company_id) then return; end if;
  v_next := app.next_report_run(p_company_id, 'daily');
  perform public.schedule_work('fiscora-watch', jsonb_build_object('company_id', p_company_id), v_next,
    format('%s %s', p_company_id, extract(epoch from v_next)));
end $$;

create or replace function app.tell_of_report() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.tell_finance(new.company_id, 'report.ready', jsonb_build_object('id', new.id, 'text', format('"%s" was mailed to %s.', new.name, trim(new.email))));
  return null;
end $$;

-- Documents of a kind past their drafts, in the company's currency at their own rate. What is due of them is
-- what the receivables and payables hold for them, to the cent. One that was voided after the period still stood in it.
create or replace function app.reported_documents(p_company_id uuid, p_kind text, p_from date default null, p_to date default null)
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
  select d.id, number, contact_id, issue_date, due_date,
    case when status = 'void' and app.voided_on(journal_entry_id) > p_to then case p_kind when 'bill' then 'awaiting_payment' else 'sent' end else status end,
    created_by, journal_entry_id, rate, c.digits,
    round(total / rate, c.digits), round(amount_paid / rate, c.digits),
    round((amount_paid + amount_due) / rate, c.digits) - round(amount_paid / rate, c.digits)
  from documents d, (select app.booked_digits(base_currency) as digits from public.ledgra_companies where id = p_company_id) c
$$;

-- Documents of earlier days that were voided in a period. They count in their own time, and are taken off in this one.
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

create or replace function app.reported_lines(p_company_id uuid, p_kind text, p_from date default null, p_to date default null)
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

-- Those that count in a period. What was voided after its own period is taken off in that of its voiding.
create or replace function app.counted_lines(p_company_id uuid, p_kind text, p_from date, p_to date)
returns table (project_id uuid, tax_rate_id uuid, amount numeric, tax numeric) language sql stable security definer set search_path = '' as $$
  select project_id, tax_rate_id, amount, tax from app.reported_lines(p_company_id, p_kind, p_from, p_to) where status not in ('void', 'cancelled')
  union all
  select l.project_id, l.tax_rate_id, -l.amount, -l.tax
  from (select array_agg(id) as ids, coalesce(min(date), 'infinity') as first, max(date) as last from app.voided_later(p_company_id, p_kind, p_from, p_to)) d
  cross join lateral app.reported_lines(p_company_id, p_kind, d.first, d.last) l where l.document_id = any (d.ids)
$$;

-- What was sold, bought and spent: by currency as documents have it, and together in the company's own.
create or replace function public.ledgra_dashboard_summaries(p_company_id uuid, p_today date default (now() at time zone 'utc')::date)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  v_month constant date := date_trunc('month', p_today);
begin
  perform app.require_reports(p_company_id);
  return (
    with digits as (select app.booked_digits(base_currency) as n from public.ledgra_companies where id = p_company_id),
    invoices as (
      select status, currency, issue_date, total, amount_due, round(total / coalesce(exchange_rate, 1), n) as base,
        round((total - tax_total) / coalesce(exchange_rate, 1), n) as base_net,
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
          'thisMonthBase', coalesce(sum(base_net) filter (
            where is_issued and issue_date >= v_month and issue_date < v_month + interval '1 month'), 0),
          'lastMonthBase', coalesce(sum(base_net) filter (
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
select app.offer('public.ledgra_dashboard_summaries(uuid,date)', 'authenticated');

create or replace function public.ledgra_shipping_costs(p_company_id uuid, p_from date default null, p_to date default null)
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
select app.offer('public.ledgra_shipping_costs(uuid,date,date)', 'authenticated');

-- The next six in the morning by the workspace's clock: any day's, a Monday's, or that of a month's first day.
create or replace function app.next_report_run(p_company_id uuid, p_frequency text) returns timestamptz
language plpgsql stable security definer set search_path = '' as $$
declare
  v_zone constant text := app.workspace_zone((select workspace_id from public.ledgra_companies where id = p_company_id));
  v_now constant timestamp := now() at time zone v_zone;
  v_unit constant text := case p_frequency when 'daily' then 'day' when 'weekly' then 'week' else 'month' end;
  v_next timestamp := date_trunc(v_unit, v_now) + interval '6 hours';
begin
  if v_next <= v_now then v_next := v_next + ('1 ' || v_unit)::interval; end if;
  return v_next at time zone v_zone;
end $$;

-- Whether an address is that of someone who may see a company's reports.
create or replace function app.reads_reports(p_company_id uuid, p_email text) returns boolean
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

-- What was open on a day by contact, and for how long: the sums of ledgra_aged_detail.
create or replace function public.ledgra_aging(p_company_id uuid, p_kind text, p_today date default (now() at time zone 'utc')::date)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    select coalesce(jsonb_agg(r order by total desc, "contactName"), '[]') from (
      select d.contact_id as "contactId", coalesce(c.name, 'Unassigned') as "contactName",
        coalesce(sum(o.base_open) filter (where late = 0), 0) as current,
        coalesce(sum(o.base_open) filter (where late between 1 and 30), 0) as days30,
        coalesce(sum(o.base_open) filter (where late between 31 and 60), 0) as days60,
        coalesce(sum(o.base_open) filter (where late between 61 and 90), 0) as days90,
        coalesce(sum(o.base_open) filter (where late > 90), 0) as over90,
        sum(o.base_open) as total
      from app.owed_on(p_kind, p_company_id, p_today) o
      join app.reported_documents(p_company_id, p_kind) d on d.id = o.id
      cross join lateral (select app.days_late(d.due_date, p_today) as late) l
      left join public.ledgra_contacts c on c.id = d.contact_id
      where o.base_open <> 0 group by 1, 2) r);
end $$;
select app.offer('public.ledgra_aging(uuid,text,date)', 'authenticated');

-- Who and what the invoices or bills of a period were for. Those that became void count too.
create or replace function public.ledgra_document_breakdown(p_company_id uuid, p_kind text, p_from date default null, p_to date default null)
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
select app.offer('public.ledgra_document_breakdown(uuid,text,date,date)', 'authenticated');

-- The rows of a source, those that fall in the same groups and month taken together, so that a page can
-- regroup them at once whatever their number.
create or replace function public.ledgra_report_records(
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
select app.offer('public.ledgra_report_records(uuid,text,date,date,text[],boolean,boolean)', 'authenticated');

-- What was open of a month's documents is told as it was at its end. A closing balance is rounded once, as the ledger has it, and not with each month's movements.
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

-- The documents behind a figure of these reports, newest first. `p_where` names what they have in common:
-- contact_id, created_by, submitted_by, category_account_id, item_id, project_id or tax_rate_id, where an empty
-- text means none of it; "valid" leaves out void ones; "open" keeps those that were due on p_today, and "late" one span of days.
create or replace function public.ledgra_report_documents(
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
        case when p_where ? 'open' then o.base_open when v_by_line is null then d.total else l.amount end as amount
      from app.reported_documents(p_company_id, v_kind, p_from, p_to) d
      left join (
        select document_id, sum(amount) as amount from app.reported_lines(p_company_id, v_kind, p_from, p_to)
        where v_by_line is not null
          and case v_by_line when 'item_id' then item_id when 'project_id' then project_id else tax_rate_id end is not distinct from v_id
        group by 1
      ) l on l.document_id = d.id
      left join (select id, base_open from app.owed_on(v_kind, p_company_id, p_today) where p_where ? 'open') o on o.id = d.id
      where p_kind <> 'expense' and (v_by_line is null or l.document_id is not null)
        and (not p_where ? 'contact_id' or d.contact_id is not distinct from nullif(p_where ->> 'contact_id', '')::uuid)
        and (not p_where ? 'created_by' or d.created_by is not distinct from nullif(p_where ->> 'created_by', '')::uuid)
        and (not p_where ? 'valid' or d.status not in ('void', 'cancelled'))
        and (not p_where ? 'open' or o.base_open <> 0)
        and (not p_where ? 'late' or app.days_late(d.due_date, p_today) between (p_where -> 'late' ->> 0)::int and (p_where -> 'late' ->> 1)::int)
      union all
      select 'expense', id, description, date, status, contact_id, entry_id, amount
      from app.reported_expenses(p_company_id, p_from, p_to)
      where p_kind in ('expense', 'cost')
        and (not p_where ? 'valid' or status <> 'rejected')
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
select app.offer('public.ledgra_report_documents(uuid,text,date,date,jsonb,date)', 'authenticated');
