-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.ledgra_bill_time(p_project_id uuid, p_entry_ids uuid[], p_by text default 'task', p_date date default null)
returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_project public.ledgra_projects;
  v_contact public.ledgra_contacts;
  v_date constant date := coalesce(p_date, (now() at time zone 'utc')::date);
  v_count int;
  v_settings jsonb;
  v_tax uuid;
  v_is_alone boolean;
  v_lines jsonb;
  v_invoice uuid;
begin
  select * into v_project from public.ledgra_projects where id = p_project_id;
  perform app.require_finance(v_project.company_id, 'sales.edit');
  if v_project.contact_id is null then
    raise exception 'Choose the project''s customer first.' using errcode = 'PT409', detail = 'contact_id';
  end if;
  perform app.lock_books(v_project.company_id);
  v_is_alone := v_project.company_id = any (app.companies_of_one());
  select * into v_contact from public.ledgra_contacts where id = v_project.contact_id;
  -- Terms and tax are those with which an invoice begins that is typed by hand.
  select settings into v_settings from public.ledgra_companies where id = v_project.company_id;
  select id into v_tax from public.ledgra_tax_rates
  where company_id = v_project.company_id and is_active and direction <> 'purchases'
    and (is_default or rate > 0 and rate = app.setting('fiscora', v_settings, 'invoicing', 'default_tax_rate')::numeric)
  order by rate > 0 and rate = app.setting('fiscora', v_settings, 'invoicing', 'default_tax_rate')::numeric desc, is_default desc limit 1;
  select count(*) into v_count from (
    select from public.ledgra_time_entries
    where id = any (p_entry_ids) and project_id = p_project_id and is_billable and invoice_id is null and timer_started_at is null
      and (approval_status = 'approved' or v_is_alone)
    for update) found;
  if v_count = 0 or v_count <> cardinality(p_entry_ids) then
    raise exception 'Some of these hours were billed or changed meanwhile. Look through them again.' using errcode = 'PT409';
  end if;
  select jsonb_agg(jsonb_build_object('description', v_project.name || coalesce(': ' || label, ''), 'quantity', hours, 'unit_price', rate,
    'project_id', p_project_id, 'tax_rate_id', v_tax) order by day, label, rate)
  into v_lines from (
    select case p_by when 'work' then e.date end as day,
      case p_by when 'person' then app.person_label(e.user_id) when 'work' then nullif(e.description, '') else t.name end as label,
      e.rate, sum(e.hours) as hours
    from public.ledgra_time_entries e left join public.ledgra_project_tasks t on t.id = e.task_id
    where e.id = any (p_entry_ids) group by 1, 2, 3) lines;
  v_invoice := app.save_document(v_project.company_id, 'invoice', jsonb_build_object('contact_id', v_project.contact_id,
    'issue_date', v_date, 'due_date', v_date + coalesce(v_contact.payment_terms, app.setting('fiscora', v_settings, 'invoicing', 'payment_terms_days')::int)), v_lines);
  -- Each knows its line, so that it can be billed again when someone takes that off the draft.
  update public.ledgra_time_entries e set invoice_id = v_invoice, invoice_line_id = l.id
  from (
    select e.id, dense_rank() over (order by case p_by when 'work' then e.date end,
      case p_by when 'person' then app.person_label(e.user_id) when 'work' then nullif(e.description, '') else t.name end, e.rate) - 1 as position
    from public.ledgra_time_entries e left join public.ledgra_project_tasks t on t.id = e.task_id where e.id = any (p_entry_ids)
  ) x join public.ledgra_invoice_lines l on l.invoice_id = v_invoice and l.position = x.position
  where e.id = x.id;
  return app.document_row('invoice', v_invoice);
end $$;

select app.offer('public.ledgra_bill_time(uuid,uuid[],text,date)', 'authenticated');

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

create or replace function app.juriva_rename_project() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.ledgra_projects set name = left(new.matter_number || ' ' || new.title, 200)
  where id = new.project_id and name = left(old.matter_number || ' ' || old.title, 200);
  update public.ledgra_projects p set contact_id = null from public.ledgra_contacts c
  where new.client <> old.client and p.id = new.project_id and c.id = p.contact_id and lower(c.name) = lower(left(old.client, 120));
  return null;
end $$;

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
    'entries', (select coalesce(jsonb_agg(app.juriva_time(e, matter_id, title) order by e.date desc, e.id), '[]')
      from newest join worked using (project_id) join public.ledgra_time_entries e using (id)),
    'matters', (select coalesce(jsonb_agg(jsonb_build_object('id', matter_id, 'title', title, 'count', n, 'minutes', hours * 60, 'value', value,
        'entries', (select jsonb_agg(app.juriva_time(e, matter_id, title) order by e.date desc, e.id) from (
          select * from public.ledgra_time_entries t where t.project_id = matters.project_id and t.date between p_from and p_to
            and t.timer_started_at is null order by t.date desc, t.id limit 5) e)) order by latest desc, title, matter_id), '[]')
      from matters))
  from worked
$$;

select app.offer('public.juriva_hours(uuid,date,date)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

create trigger rename after update on public.juriva_matters for each row
  when (new.project_id is not null and (new.title, new.matter_number, new.client) is distinct from (old.title, old.matter_number, old.client))
  execute function app.juriva_rename_project();
