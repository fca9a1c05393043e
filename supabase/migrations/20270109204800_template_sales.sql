-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.patternly_earnings_summary(p_workspace_id uuid)
returns table (currency text, gross int, royalty int, pending int, available int, paid int, count int) language sql stable security definer set search_path = '' as $$
  select e.currency, coalesce(sum(gross_minor) filter (where reversed_minor < royalty_minor), 0)::int, sum(royalty_minor - reversed_minor)::int,
    sum(greatest(royalty_minor - reversed_minor - transferred_minor, 0))::int,
    greatest((select coalesce(sum(d.royalty_minor - d.reversed_minor - d.transferred_minor), 0) from app.patternly_due_earnings(p_workspace_id, e.currency) d), 0)::int,
    sum(transferred_minor)::int, (count(*) filter (where reversed_minor < royalty_minor))::int
  from public.patternly_earnings e where workspace_id = p_workspace_id and p_workspace_id = any (app.my_workspaces('admin')) group by 1 order by 1
$$;

select app.offer('public.patternly_earnings_summary(uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
