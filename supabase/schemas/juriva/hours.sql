-- Hours and invoices of matters. They stand in the workspace's books, where a matter is a project.

-- The books that a practice bills with: the workspace's oldest whose sales the caller sees.
create or replace function app.juriva_books(p_workspace_id uuid) returns uuid language sql stable security definer set search_path = '' as $$
  select id from public.ledgra_companies
  where workspace_id = p_workspace_id and id = any (app.my_finance_companies('sales.view')) order by created_at, id limit 1
$$;

-- Whoever may enter hours there, in which currency, and what an hour of theirs costs: as the books say of a matter, else as it
-- cost there last, else as it cost last anywhere. So no client's hours are entered at the price of another.
create or replace function public.juriva_books(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object('company', c.id, 'currency', c.base_currency,
    'canBill', c.id = any (app.my_finance_companies('sales.edit')),
    -- With nobody there to approve them, hours can be billed at once.
    'isAlone', c.id = any (app.companies_of_one()),
    'rate', (select rate from public.ledgra_time_entries where user_id = auth.uid() and company_id = c.id and rate > 0
      order by date desc, created_at desc limit 1),
    'rates', (
      with lately as materialized (
        select distinct on (project_id) project_id, rate from public.ledgra_time_entries
        where user_id = auth.uid() and company_id = c.id and rate > 0 and date > current_date - 400 order by project_id, date desc, created_at desc
      ), agreed as materialized (
        select project_id, hourly_rate as rate from public.ledgra_project_members where user_id = auth.uid() and company_id = c.id and hourly_rate > 0
      )
      select coalesce(jsonb_object_agg(m.id, coalesce(a.rate, nullif(p.default_rate, 0), l.rate)), '{}')
      from public.juriva_matters m join public.ledgra_projects p on p.id = m.project_id and p.company_id = c.id
      left join agreed a on a.project_id = p.id left join lately l on l.project_id = p.id
      where m.workspace_id = p_workspace_id and (a.rate > 0 or p.default_rate > 0 or l.rate > 0)))
  from public.ledgra_companies c where c.id = (select app.juriva_books(p_workspace_id))
$$;
select app.offer('public.juriva_books(uuid)', 'authenticated');

-- A matter keeps its project. Given that of another, it would show and bill the hours of another client.
create or replace function app.juriva_take_project(p_matter_id uuid, p_project_id uuid) returns void
language sql security definer set search_path = '' as $$
  update public.juriva_matters set project_id = p_project_id
  where id = p_matter_id and project_id is null and workspace_id = any (app.my_agreement_workspaces())
    and not exists (select from public.juriva_matters where project_id = p_project_id)
$$;

-- The matter's project in the books, with its client as the customer. It is made when first asked for, and once only.
create or replace function public.juriva_open_project(p_matter_id uuid) returns uuid language plpgsql set search_path = '' as $$
declare
  v_matter public.juriva_matters;
  v_company uuid;
  v_contact uuid;
begin
  select * into v_matter from public.juriva_matters where id = p_matter_id for update;
  select company_id, contact_id into v_company, v_contact from public.ledgra_projects where id = v_matter.project_id;
  if v_contact is not null then return v_matter.project_id; end if;
  v_company := coalesce(v_company, app.juriva_books(v_matter.workspace_id));
  if v_company is null then
    raise exception 'Set up the books of your company first.' using errcode = 'PT409', detail = 'company';
  end if;
  perform app.require_finance(v_company, 'sales.edit');
  if v_matter.client <> '' then
    select id into v_contact from public.ledgra_contacts
    where company_id = v_company and lower(name) = lower(left(v_matter.client, 120)) and contact_type <> 'vendor' order by created_at, id limit 1;
    if v_contact is null then
      insert into public.ledgra_contacts (company_id, name, contact_type, email, company_name)
      select v_company, left(v_matter.client, 120), 'customer', email, company
      from public.juriva_parties where matter_id = v_matter.id and role = 'client' order by position, created_at, id limit 1
      returning id into v_contact;
    end if;
  end if;
  if v_matter.project_id is null then
    insert into public.ledgra_projects (company_id, name, contact_id)
    values (v_company, left(v_matter.matter_number || ' ' || v_matter.title, 200), v_contact) returning id into v_matter.project_id;
    perform app.juriva_take_project(p_matter_id, v_matter.project_id);
  else
    update public.ledgra_projects set contact_id = v_contact where id = v_matter.project_id and contact_id is null;
  end if;
  return v_matter.project_id;
end $$;
select app.offer('public.juriva_open_project(uuid)', 'authenticated');

-- Corrected names reach the next invoice, unless the books were given others by hand. The new client becomes the customer as soon as
-- somebody with rights there enters or bills hours.
create or replace function app.juriva_rename_project() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.ledgra_projects set name = left(new.matter_number || ' ' || new.title, 200)
  where id = new.project_id and name = left(old.matter_number || ' ' || old.title, 200);
  update public.ledgra_projects p set contact_id = null from public.ledgra_contacts c
  where new.client <> old.client and p.id = new.project_id and c.id = p.contact_id and lower(c.name) = lower(left(old.client, 120));
  return null;
end $$;

-- An entry as the practice's lists show it.
create or replace function app.juriva_time(e public.ledgra_time_entries, p_matter_id uuid, p_title text) returns jsonb
language sql immutable set search_path = '' as $$
  select jsonb_build_object('id', e.id, 'matter_id', p_matter_id, 'matter', p_title, 'user_id', e.user_id, 'date', e.date,
    'description', coalesce(e.description, ''), 'duration_minutes', e.hours * 60, 'billable', e.is_billable, 'rate', e.rate,
    'billed', e.invoice_id is not null)
$$;

-- A practice's hours between two days: sums, the matters last worked on with their newest entries, and the newest of all.
-- With less memory a year's entries are sorted to sum them up, which takes four times as long.
create or replace function public.juriva_hours(p_workspace_id uuid, p_from date, p_to date) returns jsonb
language sql stable set search_path = '' set work_mem = '64MB' as $$
  -- Summed up and rounded as invoices do it, line by line, so that both say the same to the cent. That also spares
  -- a year's hundreds of thousands of billed entries a price each, before the few thousand matters are joined.
  with books as materialized (
    select id, app.booked_digits(base_currency) as digits from public.ledgra_companies where id = (select app.juriva_books(p_workspace_id))
  ), lines as materialized (
    select project_id, rate, is_billable, case when invoice_id is not null then coalesce(invoice_line_id, invoice_id) end as billed_by,
      count(*) as n, sum(hours) as hours, max(date) as latest,
      -- What is not billed yet gets a line each.
      sum(round(hours * rate, (select digits from books))) filter (where invoice_id is null) as itemised
    from public.ledgra_time_entries
    where company_id = (select app.juriva_books(p_workspace_id)) and date between p_from and p_to and timer_started_at is null group by 1, 2, 3, 4
  ), priced as materialized (
    select *, case when is_billable then coalesce(itemised, round(hours * rate, (select digits from books))) else 0 end as worth from lines
  ), sums as materialized (
    select project_id, sum(n) as n, sum(hours) as hours, max(latest) as latest, coalesce(sum(hours) filter (where is_billable), 0) as billable,
      sum(worth) as value, coalesce(sum(worth) filter (where billed_by is null), 0) as unbilled from priced group by 1
  ), worked as materialized (
    select s.*, m.id as matter_id, m.title from sums s join public.juriva_matters m on m.project_id = s.project_id where m.workspace_id = p_workspace_id
  ), matters as materialized (
    select * from worked order by latest desc, title, matter_id limit 60
  ), newest as materialized (
    -- Read in the order of their index until there are enough; a join would look up every entry of the year first.
    select id, project_id from public.ledgra_time_entries
    where company_id = (select app.juriva_books(p_workspace_id)) and date between p_from and p_to and timer_started_at is null
      and coalesce(project_id in (select project_id from worked), false)
    order by date desc, id limit 200
  )
  select jsonb_build_object(
    'count', coalesce(sum(n), 0), 'minutes', coalesce(sum(hours), 0) * 60, 'billable_minutes', coalesce(sum(billable), 0) * 60,
    'value', coalesce(sum(value), 0), 'unbilled', coalesce(sum(unbilled), 0),
    'entries', (select coalesce(jsonb_agg(app.juriva_time(e, matter_id, title) order by e.date desc, e.created_at desc, e.id), '[]')
      from newest join worked using (project_id) join public.ledgra_time_entries e using (id)),
    'matters', (select coalesce(jsonb_agg(jsonb_build_object('id', matter_id, 'title', title, 'count', n, 'minutes', hours * 60, 'value', value,
        'entries', (select jsonb_agg(app.juriva_time(e, matter_id, title) order by e.date desc, e.created_at desc, e.id) from (
          select * from public.ledgra_time_entries t where t.project_id = matters.project_id and t.date between p_from and p_to
            and t.timer_started_at is null order by t.date desc, t.created_at desc, t.id limit 5) e)) order by latest desc, title, matter_id), '[]')
      from matters))
  from worked
$$;
select app.offer('public.juriva_hours(uuid,date,date)', 'authenticated');

-- Invoices that bill a matter, newest first. One for several matters stands there once, with the first of them. What was credited
-- afterwards nobody paid.
create or replace function public.juriva_invoices(p_workspace_id uuid, p_matter_id uuid default null, p_status text default null, p_limit int default 60)
returns table (id uuid, invoice_number text, client text, matter_id uuid, matter text, status text, total numeric, paid numeric, credited numeric, due_date date,
  currency text)
language sql stable set search_path = '' as $$
  with billed as materialized (
    select l.invoice_id, min(m.id::text)::uuid as matter_id from public.juriva_matters m join public.ledgra_invoice_lines l on l.project_id = m.project_id
    where m.workspace_id = p_workspace_id and (p_matter_id is null or m.id = p_matter_id) group by 1
  ), credits as materialized (
    select invoice_id, sum(amount) as amount from public.ledgra_credit_uses
    where credit_note_id is not null and invoice_id in (select invoice_id from billed) group by 1
  )
  select i.id, i.invoice_number, c.name, m.id, m.title, s.status, i.total, i.amount_paid - coalesce(n.amount, 0), coalesce(n.amount, 0), i.due_date, i.currency
  from billed b join public.ledgra_invoices i on i.id = b.invoice_id join public.juriva_matters m on m.id = b.matter_id
  left join public.ledgra_contacts c on c.id = i.contact_id left join credits n on n.invoice_id = i.id
  cross join lateral (select case when i.amount_due > 0 and i.status in ('sent', 'viewed', 'partial') and i.due_date < app.workspace_day(p_workspace_id)
    then 'overdue' when i.status = 'paid' and n.amount >= i.total then 'credited' else i.status end as status) s
  where p_status is null or s.status = p_status
  order by i.issue_date desc, i.invoice_number desc limit least(p_limit, 1000)
$$;
select app.offer('public.juriva_invoices(uuid,uuid,text,int)', 'authenticated');

-- How many hours each colleague has behind them since Monday, the busiest first.
create or replace function public.juriva_workload(p_workspace_id uuid) returns table (user_id uuid, hours numeric, matters int)
language sql stable set search_path = '' as $$
  with worked as (
    select e.user_id, sum(e.hours) as hours from public.ledgra_time_entries e
    where e.company_id = (select app.juriva_books(p_workspace_id)) and e.date >= (select date_trunc('week', app.workspace_day(p_workspace_id))::date) and e.timer_started_at is null group by 1
  ), led as (
    select responsible_id as user_id, count(*)::int as matters from public.juriva_matters
    where workspace_id = p_workspace_id and status <> 'closed' and responsible_id is not null group by 1
  )
  select user_id, coalesce(w.hours, 0), coalesce(l.matters, 0) from worked w full join led l using (user_id) order by 2 desc, 3 desc, 1 limit 12
$$;
select app.offer('public.juriva_workload(uuid)', 'authenticated');

-- A matter's log also says what became of its invoices. Amounts stay in the books, which not everybody may read.
create or replace function app.juriva_tell_of_invoice() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_row constant jsonb := to_jsonb(new);
  v_is_invoice constant boolean := tg_table_name = 'ledgra_invoices';
  v_invoice constant uuid := v_row ->> case when v_is_invoice then 'id' else 'invoice_id' end;
begin
  perform app.happened(m, case when v_is_invoice then 'invoice_' || (v_row ->> 'status')
    when v_row ->> 'credit_note_id' is not null then 'invoice_credited' else 'payment_received' end,
    p_details => jsonb_build_object('message', (select invoice_number from public.ledgra_invoices where id = v_invoice)))
  from public.juriva_matters m
  where project_id in (select project_id from public.ledgra_invoice_lines where invoice_id = v_invoice);
  return null;
end $$;
