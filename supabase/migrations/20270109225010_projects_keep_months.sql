-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.expenses_taken_back(uuid,date,date);

create or replace function app.expenses_taken_back(p_company_id uuid, p_from date default null, p_to date default null)
returns table (contact_id uuid, project_id uuid, amount numeric, n int) language sql stable security definer set search_path = '' as $$
  select l.contact_id, x.project_id, case when is_back then -l.amount else l.amount end, case when is_back then 0 else 1 end
  from public.ledgra_journal_entries e
  join public.ledgra_journal_entries r on r.id = e.reversal_id
  join public.ledgra_companies c on c.id = e.company_id
  left join public.ledgra_expenses x on x.id = e.source_id
  cross join lateral (select e.date between coalesce(p_from, '-infinity') and coalesce(p_to, 'infinity') as is_booked,
    r.date between coalesce(p_from, '-infinity') and coalesce(p_to, 'infinity') as is_back) p
  cross join lateral (
    select min(contact_id::text)::uuid as contact_id, round(sum(credit) / coalesce(e.exchange_rate, 1), app.booked_digits(c.base_currency)) as amount
    from public.ledgra_journal_lines where journal_entry_id = e.id) l
  where e.company_id = p_company_id and e.source_type = 'expense' and is_booked <> is_back
$$;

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
set check_function_bodies = on;
-- End of the functions.
