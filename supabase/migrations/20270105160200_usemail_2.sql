-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.heraldo_list_shape(p_workspace_id uuid) returns jsonb
language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(g), '[]') from (
    select avg(engagement_score)::float8 as engagement_score, case when bounce_type <> '' then 'bounced' end as bounce_type,
      to_char(created_at at time zone 'UTC', 'YYYY-MM') as created_at, count(*)::int as readers
    from public.heraldo_subscribers where workspace_id = p_workspace_id group by floor(engagement_score / 10), 2, 3
  ) g
$$;

select app.offer('public.heraldo_list_shape(uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
