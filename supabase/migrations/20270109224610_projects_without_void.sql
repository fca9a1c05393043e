-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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

create or replace function app.counted_lines(p_company_id uuid, p_kind text, p_from date, p_to date)
returns table (project_id uuid, tax_rate_id uuid, amount numeric, tax numeric) language sql stable security definer set search_path = '' as $$
  select project_id, tax_rate_id, amount, tax from app.reported_lines(p_company_id, p_kind, p_from, p_to) where status not in ('void', 'cancelled')
  union all
  select l.project_id, l.tax_rate_id, -l.amount, -l.tax
  from (select array_agg(id) as ids, coalesce(min(date), 'infinity') as first, max(date) as last from app.voided_later(p_company_id, p_kind, p_from, p_to)) d
  cross join lateral app.reported_lines(p_company_id, p_kind, d.first, d.last) l where l.document_id = any (d.ids)
$$;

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

create or replace function public.ledgra_tax_by_rate(p_company_id uuid, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    with lines as (
      select tax_rate_id, amount as out_base, tax as out_tax, 0::numeric as in_base, 0::numeric as in_tax
      from app.counted_lines(p_company_id, 'invoice', p_from, p_to)
      union all
      select tax_rate_id, 0, 0, amount, tax from app.counted_lines(p_company_id, 'bill', p_from, p_to)
    )
    select coalesce(jsonb_agg(r order by "outputTax" desc, name), '[]') from (
      select l.tax_rate_id as id, coalesce(t.name, 'No Tax') as name, coalesce(t.rate, 0) as rate, t.region,
        sum(out_base) as "outputBase", sum(out_tax) as "outputTax", sum(in_base) as "inputBase", sum(in_tax) as "inputTax"
      from lines l left join public.ledgra_tax_rates t on t.id = l.tax_rate_id group by 1, 2, 3, 4) r);
end $$;

select app.offer('public.ledgra_tax_by_rate(uuid,date,date)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
