create or replace function app.guard_time_entry() returns trigger language plpgsql set search_path = '' as $$
declare
  v_is_deleted constant boolean := tg_op = 'DELETE';
begin
  if old.invoice_id is not null then
    raise exception '%', case when v_is_deleted then 'Cannot delete an invoiced time entry'
      else 'Cannot edit a time entry that has been invoiced' end using errcode = 'PT409';
  elsif old.approval_status in ('pending', 'approved') then
    raise exception '%', case when v_is_deleted then 'Cannot delete a time entry that is pending or approved'
      else 'Cannot edit a time entry that is pending or approved' end using errcode = 'PT409';
  elsif v_is_deleted then return old;
  elsif old.timer_started_at is not null and new.hours <> old.hours then
    raise exception 'Stop the timer before you change its hours.' using errcode = 'PT409';
  end if;
  return new;
end $$;

-- One runs per person, in whichever company. Its length is measured here: the clocks of two windows differ,
-- and neither midnight nor a change of the clocks adds or takes an hour.
create or replace function public.ledgra_start_timer(
  p_project_id uuid, p_task_id uuid default null, p_description text default null, p_rate numeric default null,
  p_is_billable boolean default null, p_date date default null
) returns public.ledgra_time_entries language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := (now() at time zone 'utc')::date;
  v_company uuid;
  v_entry public.ledgra_time_entries;
begin
  if exists (select from public.ledgra_time_entries where user_id = auth.uid() and timer_started_at is not null) then
    raise exception 'A timer is already running. Stop it first.' using errcode = 'PT409';
  elsif p_project_id is null then
    raise exception 'Project is required' using errcode = '23514';
  elsif not coalesce(p_rate, 0) >= 0 or p_rate >= 1e15 then
    raise exception 'Rate must be non-negative' using errcode = '23514';
  end if;
  select company_id into v_company from public.ledgra_projects where id = p_project_id;
  if not coalesce(p_project_id = any (app.my_projects()), false) then
    perform app.require_finance(v_company, 'sales.edit');
  end if;
  insert into public.ledgra_time_entries (company_id, project_id, task_id, description, rate, is_billable, date, timer_started_at)
  values (v_company, p_project_id, p_task_id, p_description, coalesce(p_rate, 0), coalesce(p_is_billable, true),
    -- The day where the person is, which is never further from ours than one.
    case when p_date between v_today - 1 and v_today + 1 then p_date else v_today end, clock_timestamp())
  returning * into v_entry;
  return v_entry;
exception when unique_violation then
  raise exception 'A timer is already running. Stop it first.' using errcode = 'PT409';
end $$;
select app.offer('public.ledgra_start_timer(uuid,uuid,text,numeric,boolean,date)', 'authenticated');

-- Logs what the timer has run for, or the hours given in its place. One that was forgotten for more than a day
-- is no day's work: then the hours have to be given. Nothing happens where it doesn't run any more.
create or replace function public.ledgra_stop_timer(p_id uuid, p_hours numeric default null)
returns setof public.ledgra_time_entries language plpgsql security definer set search_path = '' as $$
declare
  v_started timestamptz;
  v_hours numeric := p_hours;
begin
  select timer_started_at into v_started from public.ledgra_time_entries
  where id = p_id and user_id = auth.uid() and timer_started_at is not null for update;
  if v_started is null then return; end if;
  if v_hours is null then
    v_hours := greatest(round(floor(extract(epoch from clock_timestamp() - v_started)) / 3600, 2), 0.01);
    if v_hours > 24 then
      raise exception 'This timer ran for more than a day. Say how many hours to log.' using errcode = 'PT409', detail = 'too_long';
    end if;
  elsif not (v_hours > 0 and v_hours <= 24) then
    raise exception '%', case when v_hours > 24 then 'Hours per entry cannot exceed 24' else 'Hours must be greater than zero' end
      using errcode = '23514';
  end if;
  return query update public.ledgra_time_entries set hours = v_hours, timer_started_at = null where id = p_id returning *;
end $$;
select app.offer('public.ledgra_stop_timer(uuid,numeric)', 'authenticated');

create or replace function public.ledgra_cancel_timer(p_id uuid) returns void language sql security definer set search_path = '' as $$
  delete from public.ledgra_time_entries where id = p_id and user_id = auth.uid() and timer_started_at is not null
$$;
select app.offer('public.ledgra_cancel_timer(uuid)', 'authenticated');

create or replace function public.ledgra_submit_timesheet(p_company_id uuid, p_start date, p_end date, p_notes text default null)
returns public.ledgra_timesheet_approvals language plpgsql security definer set search_path = '' as $$
declare v_approval public.ledgra_timesheet_approvals;
begin
  perform app.require_finance(p_company_id, 'sales.view');
  if not exists (select from public.ledgra_projects where company_id = p_company_id) then
    raise exception 'No projects in this company' using errcode = 'PT409';
  end if;
  insert into public.ledgra_timesheet_approvals (company_id, user_id, period_start, period_end, notes)
  values (p_company_id, auth.uid(), p_start, p_end, nullif(trim(p_notes), '')) returning * into v_approval;
  -- A running timer has no hours yet; it comes with the next one.
  with submitted as (
    update public.ledgra_time_entries set approval_id = v_approval.id, approval_status = 'pending'
    where company_id = p_company_id and user_id = auth.uid() and approval_status = 'unsubmitted'
      and date between p_start and p_end and timer_started_at is null
    returning hours
  ) select sum(hours) into v_approval.total_hours from submitted;
  if v_approval.total_hours is null then
    raise exception 'No unsubmitted time entries in this period' using errcode = 'PT409';
  end if;
  update public.ledgra_timesheet_approvals set total_hours = v_approval.total_hours where id = v_approval.id;
  return v_approval;
end $$;
select app.offer('public.ledgra_submit_timesheet(uuid,date,date,text)', 'authenticated');

create or replace function public.ledgra_decide_timesheet(p_id uuid, p_status text, p_notes text default null)
returns public.ledgra_timesheet_approvals language plpgsql security definer set search_path = '' as $$
declare v_approval public.ledgra_timesheet_approvals;
begin
  select * into v_approval from public.ledgra_timesheet_approvals where id = p_id for update;
  perform app.require_finance(v_approval.company_id, 'sales.approve');
  if v_approval.user_id = auth.uid() then
    raise exception 'Someone else decides about your own timesheet.' using errcode = '42501';
  elsif v_approval.status <> 'pending' then
    raise exception 'This timesheet was already %.', v_approval.status using errcode = 'PT409';
  elsif p_status is null or p_status not in ('approved', 'rejected') then
    raise exception 'A timesheet is approved or rejected.' using errcode = '23514';
  end if;
  update public.ledgra_timesheet_approvals set status = p_status, approved_by = auth.uid(), approved_at = now(),
    decision_notes = nullif(trim(p_notes), '') where id = p_id returning * into v_approval;
  if p_status = 'rejected' then
    update public.ledgra_time_entries set approval_status = 'unsubmitted', approval_id = null where approval_id = p_id;
  else
    update public.ledgra_time_entries set approval_status = p_status where approval_id = p_id;
  end if;
  return v_approval;
end $$;
select app.offer('public.ledgra_decide_timesheet(uuid,text,text)', 'authenticated');

-- A draft invoice for hours of a project, a line for each task or person (p_by) at each rate. What another
-- window billed meanwhile is refused, so that no hour is billed twice.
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

-- Nobody else hands in someone's hours, and only what was handed in is approved and billed.
create or replace function app.hand_in_hours(p_user_id uuid, p_workspace_id uuid default null) returns void
language sql security definer set search_path = '' as $$
  -- A timer that nobody can stop has no hours, and would keep them from starting one elsewhere.
  delete from public.ledgra_time_entries e using public.ledgra_companies c
  where c.id = e.company_id and e.user_id = p_user_id and (p_workspace_id is null or c.workspace_id = p_workspace_id)
    and e.timer_started_at is not null;
  with open as (
    select e.id, e.company_id, e.date, e.hours from public.ledgra_time_entries e
    join public.ledgra_companies c on c.id = e.company_id join public.workspaces w on w.id = c.workspace_id
    where e.user_id = p_user_id and (p_workspace_id is null or c.workspace_id = p_workspace_id)
      and e.approval_status = 'unsubmitted' and e.invoice_id is null and e.timer_started_at is null
  ), sheets as (
    insert into public.ledgra_timesheet_approvals (company_id, created_by, user_id, period_start, period_end, total_hours, notes)
    select company_id, null, p_user_id, min(date), max(date), sum(hours), 'Handed in when they left.' from open group by company_id
    returning id, company_id
  )
  update public.ledgra_time_entries e set approval_id = s.id, approval_status = 'pending'
  from open o join sheets s on s.company_id = o.company_id where e.id = o.id
$$;

-- Among days are "infinity" and some before our era. No page can write them, so one such row takes the whole list
-- from everyone who opens it.
create or replace function app.keep_days_of_our_time(p_table regclass) returns void language plpgsql set search_path = '' as $$
declare
  v_columns constant text := (
    select string_agg(quote_ident(attname), ', ') from pg_attribute
    where attrelid = p_table and attnum > 0 and not attisdropped and attgenerated = '' and atttypid = 'date'::regtype);
begin
  if v_columns is null then return; end if;
  execute format('alter table %1$s add constraint days_of_our_time
    check (least(%2$s) >= ''1900-01-01'' and greatest(%2$s) <= ''2999-12-31'') not valid', p_table, v_columns);
end $$;

-- What a line of a draft invoice no longer asks for can be billed again: all its hours when it goes, else the latest
-- as far as they fit into what was taken off.
create or replace function app.free_hours_of_line() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_off constant numeric := case tg_op when 'UPDATE' then old.quantity - new.quantity end;
begin
  update public.ledgra_time_entries e set invoice_id = null, invoice_line_id = null
  from (
    select id, sum(hours) over (order by date desc, created_at desc, id) as freed from public.ledgra_time_entries where invoice_line_id = old.id
  ) x where x.id = e.id and (v_off is null or x.freed <= v_off) and app.has_finance_company(old.company_id);
  return case tg_op when 'DELETE' then old else new end;
end $$;

-- The companies in whose workspace nobody works but the caller: there is no one who could approve their hours.
create or replace function app.companies_of_one() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.ledgra_companies c
  where id = any (app.my_finance_companies()) and not exists (
    select from public.workspace_members where workspace_id = c.workspace_id and role <> 'guest' and user_id <> auth.uid())
$$;
