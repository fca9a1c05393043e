-- What projects earned and cost, without what was voided or rejected. Time that is billed costs nothing of its own.
create or replace function public.ledgra_project_profits(p_company_id uuid, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with amounts as (
      select project_id, amount as revenue, 0::numeric as cost, 0::numeric as hours
      from app.counted_lines(p_company_id, 'invoice', p_from, p_to) where project_id is not null
      union all
      select project_id, 0, amount, 0 from app.counted_lines(p_company_id, 'bill', p_from, p_to) where project_id is not null
      union all
      select project_id, 0, amount, 0 from app.reported_expenses(p_company_id, p_from, p_to) where project_id is not null and status <> 'rejected'
      union all
      select project_id, 0, amount, 0 from app.expenses_taken_back(p_company_id, p_from, p_to) where project_id is not null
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
select app.offer('public.ledgra_project_profits(uuid,date,date)', 'authenticated');

-- The same steps as in src/lib/projects/projectStatus.ts.
create or replace function app.guard_project_status() returns trigger language plpgsql set search_path = '' as $$
declare
  v_steps constant jsonb := '{"active": ["on_hold", "completed", "cancelled"], "on_hold": ["active", "completed", "cancelled"],
    "completed": ["active"], "cancelled": ["active"]}';
begin
  if not v_steps ? new.status then
    raise exception 'There is no status "%".', new.status using errcode = '23514';
  elsif tg_op = 'UPDATE' and new.status <> old.status and v_steps ? old.status and not v_steps -> old.status ? new.status then
    raise exception 'Cannot move project from % to %', old.status, new.status using errcode = 'PT409', detail = 'status';
  end if;
  return new;
end $$;

-- Puts a project's tasks in the order of the ids given, as far as the row rules let the caller.
create or replace function public.ledgra_order_tasks(p_project_id uuid, p_ids uuid[]) returns void language sql set search_path = '' as $$
  update public.ledgra_project_tasks set position = array_position(p_ids, id) - 1
  where project_id = p_project_id and id = any (p_ids) and position <> array_position(p_ids, id) - 1
$$;
select app.offer('public.ledgra_order_tasks(uuid,uuid[])', 'authenticated');

-- Whoever is to work on a project is one of the company's workspace.
create or replace function app.guard_project_member() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if not exists (
    select from public.workspace_members m join public.ledgra_companies c on c.workspace_id = m.workspace_id
    where c.id = new.company_id and m.user_id = new.user_id
  ) then
    raise exception 'Only people of the workspace can be members of a project.' using errcode = '23514';
  end if;
  return new;
end $$;

-- The projects on which the caller works as a member. They log time there without editing sales.
create or replace function app.my_projects() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(project_id), '{}') from public.ledgra_project_members
  where user_id = auth.uid() and company_id = any (app.my_finance_companies('sales.view'))
$$;

-- In the company's currency, each document at its own rate. What was rejected, voided or is still a draft
-- neither cost nor earned anything.
create or replace function public.ledgra_project_figures(p_company_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_is_alone constant boolean := p_company_id = any (app.companies_of_one());
  v_digits constant int := (select app.booked_digits(base_currency) from public.ledgra_companies where id = p_company_id);
begin
  perform app.require_finance(p_company_id, 'sales.view');
  return (
    with hours as (
      select project_id, sum(hours) as hours, sum(hours * rate) as labor,
        sum(hours) filter (where is_billable and invoice_id is null and timer_started_at is null
          and (approval_status = 'approved' or v_is_alone)) as unbilled_hours,
        sum(hours * rate) filter (where is_billable and invoice_id is null and timer_started_at is null
          and (approval_status = 'approved' or v_is_alone)) as unbilled
      from public.ledgra_time_entries where company_id = p_company_id group by 1
    ), expenses as (
      select project_id, sum(amount) as amount from app.reported_expenses(p_company_id)
      where project_id is not null and status not in ('draft', 'rejected', 'void', 'cancelled') group by 1
    ), invoiced as (
      select project_id, sum(amount) as amount from app.reported_lines(p_company_id, 'invoice')
      where project_id is not null and status not in ('draft', 'void', 'cancelled') group by 1
    )
    select coalesce(jsonb_object_agg(p.id, jsonb_build_object('logged_hours', coalesce(h.hours, 0),
      'labor_cost', coalesce(round(h.labor, v_digits), 0), 'expenses_total', coalesce(e.amount, 0), 'invoiced_total', coalesce(i.amount, 0),
      'unbilled_hours', coalesce(h.unbilled_hours, 0), 'unbilled_total', coalesce(round(h.unbilled, v_digits), 0))), '{}')
    from public.ledgra_projects p
    left join hours h on h.project_id = p.id left join expenses e on e.project_id = p.id left join invoiced i on i.project_id = p.id
    where p.company_id = p_company_id);
end $$;
select app.offer('public.ledgra_project_figures(uuid)', 'authenticated');
