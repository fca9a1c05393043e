-- What was sent, opened and clicked on each of the last days, for days on which something happened.
create or replace function public.heraldo_activity_mix(p_workspace_id uuid, p_days int default 7)
returns table (date date, sends int, opens int, clicks int) language sql stable set search_path = '' as $$
  select (at at time zone 'UTC')::date, sum(sent)::int, sum(opens)::int, sum(clicks)::int
  from public.heraldo_counts where workspace_id = p_workspace_id and at >= now() - p_days * interval '1 day'
  group by 1 having sum(sent) + sum(opens) + sum(clicks) > 0 order by 1
$$;
select app.offer('public.heraldo_activity_mix(uuid,int)', 'authenticated');

-- The links that were pressed most, whatever mail they stood in.
create or replace function public.heraldo_top_links(p_workspace_id uuid, p_most int default 8)
returns table (url text, clicks int) language sql stable set search_path = '' as $$
  select url, count(*)::int from public.heraldo_link_clicks where workspace_id = p_workspace_id group by url order by 2 desc, url limit least(p_most, 100)
$$;
select app.offer('public.heraldo_top_links(uuid,int)', 'authenticated');

-- Opens of the last thirty days by weekday, from Monday on, and hour, both in UTC. Null while there are too few to say anything.
create or replace function public.heraldo_engagement_matrix(p_workspace_id uuid) returns jsonb
language sql stable set search_path = '' as $$
  with open as (
    select extract(isodow from opened_at at time zone 'UTC')::int as day, extract(hour from opened_at at time zone 'UTC')::int as hour, count(*)::int as n
    from public.heraldo_open_events where workspace_id = p_workspace_id and opened_at >= now() - interval '30 days' group by 1, 2
  )
  select jsonb_agg(hours order by day) from (
    select d.day, jsonb_agg(coalesce(n, 0) order by h.hour) as hours
    from generate_series(1, 7) d (day) cross join generate_series(0, 23) h (hour) left join open on open.day = d.day and open.hour = h.hour group by 1
  ) matrix where (select sum(n) from open) >= 10
$$;
select app.offer('public.heraldo_engagement_matrix(uuid)', 'authenticated');
