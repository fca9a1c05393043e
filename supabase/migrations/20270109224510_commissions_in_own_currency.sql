-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.ledgra_commission_summary(p_company_id uuid, p_from date default null, p_to date default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_reports(p_company_id);
  return (
    select coalesce(jsonb_agg(r order by commission_amount desc, name, salesperson_id), '[]') from (
      select e.salesperson_id, coalesce(s.name, 'Unassigned') as name, count(*) as entries, sum(base_amount) as base_amount,
        sum(commission_amount) as commission_amount, coalesce(sum(commission_amount) filter (where e.status = 'pending'), 0) as pending,
        coalesce(sum(commission_amount) filter (where e.status = 'approved'), 0) as approved,
        coalesce(sum(commission_amount) filter (where e.status = 'paid'), 0) as paid
      from public.ledgra_commission_entries e left join public.ledgra_salespersons s on s.id = e.salesperson_id
      where e.company_id = p_company_id and (p_from is null or period_start >= p_from) and (p_to is null or period_start <= p_to)
      group by 1, 2) r);
end $$;

select app.offer('public.ledgra_commission_summary(uuid,date,date)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
