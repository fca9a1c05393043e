-- The links that were pressed most, whatever mail they stood in.
create or replace function public.heraldo_top_links(p_workspace_id uuid, p_most int default 8)
returns table (url text, clicks int) language sql stable set search_path = '' as $$
  select url, count(*)::int from public.heraldo_link_clicks where workspace_id = p_workspace_id group by url order by 2 desc, url limit least(p_most, 100)
$$;
select app.offer('public.heraldo_top_links(uuid,int)', 'authenticated');
