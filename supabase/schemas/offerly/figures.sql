-- What is read of the sales pages.

-- Where a visitor came from, by the address of the page before.
create or replace function app.visit_source(p_referrer text) returns text language sql immutable set search_path = '' as $$
  select case
    when coalesce(p_referrer, '') = '' then 'Direct'
    when host is null then 'Other'
    when host like '%google%' then 'Google'
    when host like '%linkedin%' then 'LinkedIn'
    when host like '%twitter%' or host ~ '(^|\.)(x\.com|t\.co)$' then 'Twitter/X'
    else host end
  from (select lower(substring(p_referrer from '^[A-Za-z][A-Za-z0-9+.-]*://(?:[^/?#@]*@)?([^/?#:]+)')) as host) r
$$;

-- Days are those of the workspace. The first of them is counted whole, so the totals may reach back some hours further.
create or replace function public.offerly_figures(p_workspace_id uuid, p_days int) returns jsonb
language sql stable security definer set search_path = '' as $$
  with asked as (
    select now() - make_interval(days => greatest(1, least(p_days, 366))) as since, greatest(1, least(p_days, 366)) as days,
      app.workspace_day(p_workspace_id) as today, app.workspace_zone(p_workspace_id) as zone
    where p_workspace_id = any (app.my_workspaces())
  ), seen as materialized (
    select v.* from public.offerly_page_views v, asked where v.workspace_id = p_workspace_id and v.created_at >= asked.since
  ), saved as materialized (
    select d.* from public.offerly_downloads d, asked where d.workspace_id = p_workspace_id and d.created_at >= asked.since
  ), counted as (
    select (created_at at time zone zone)::date as day, count(*) filter (where page = 'docs') as docs,
      count(*) filter (where page = 'proposal') as proposal, count(*) filter (where page = 'sales') as sales
    from seen, asked group by 1
  )
  select jsonb_build_object(
    'totalViews', (select count(*) from seen),
    'uniqueSessions', (select count(distinct session_id) from seen),
    'seconds', (select coalesce(sum(seconds), 0) from seen),
    'totalDownloads', (select count(*) from saved),
    'viewsByPage', (select coalesce(jsonb_agg(jsonb_build_object('page', page, 'count', n) order by first), '[]')
      from (select page, count(*) as n, min(created_at) as first from seen group by 1) p),
    'viewsByDay', (select jsonb_agg(jsonb_build_object('date', d.day::date, 'docs', coalesce(docs, 0), 'proposal', coalesce(proposal, 0),
        'sales', coalesce(sales, 0)) order by d.day)
      from asked cross join generate_series(today - days + 1, today, interval '1 day') d (day) left join counted c on c.day = d.day::date),
    'referrerBreakdown', (select coalesce(jsonb_agg(jsonb_build_object('name', name, 'value', n) order by n desc, first), '[]')
      from (select app.visit_source(referrer) as name, count(*) as n, min(created_at) as first from seen group by 1 order by 2 desc, 3 limit 5) r),
    'downloadsByDoc', (select coalesce(jsonb_agg(jsonb_build_object('name', name, 'downloads', n, 'format', format) order by n desc, first), '[]')
      from (select document_name as name, count(*) as n, min(created_at) as first, (array_agg(format order by created_at))[1] as format
        from saved group by 1 order by 2 desc, 3 limit 8) d),
    'sections', (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'title', title, 'page', page, 'readers', readers, 'seconds', seconds)
        order by seconds desc, id), '[]')
      from (select s.id, s.title, s.page, count(*) as readers, sum(r.value::int) as seconds
        from seen cross join jsonb_each_text(reading) r join public.offerly_content_sections s on s.id = r.key::uuid
        where r.value::int > 0 group by s.id order by 5 desc, 1 limit 10) t))
$$;
select app.offer('public.offerly_figures(uuid,integer)', 'authenticated');

create or replace function public.offerly_link_figures(p_workspace_id uuid)
returns table (link_id uuid, views int, seconds int, last_at timestamptz) language sql stable set search_path = '' as $$
  select v.link_id, count(*)::int, sum(v.seconds)::int, max(v.created_at)
  from public.offerly_page_views v where v.workspace_id = p_workspace_id group by 1
$$;
select app.offer('public.offerly_link_figures(uuid)', 'authenticated');
