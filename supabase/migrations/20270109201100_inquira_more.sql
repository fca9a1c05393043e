-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.inquira_days(p_workspace_id uuid)
returns table (day date, views bigint, responses bigint) language sql stable set search_path = '' as $$
  select d::date, coalesce(v.views, 0), coalesce(r.count, 0)
  from (select app.workspace_day(p_workspace_id) as today) t
  cross join generate_series(today - 29, today, interval '1 day') d
  left join (
    select v.day, sum(v.views)::bigint as views from public.inquira_form_views v
    where v.form_id in (select id from public.inquira_forms where workspace_id = p_workspace_id) group by 1) v on v.day = d::date
  left join (
    select (submitted_at at time zone (select app.workspace_zone(p_workspace_id)))::date as day, count(*) from public.inquira_responses
    where workspace_id = p_workspace_id and not partial and submitted_at > now() - interval '31 days' group by 1) r on r.day = d::date
  order by 1
$$;

select app.offer('public.inquira_days(uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
