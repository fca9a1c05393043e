-- How a workspace's templates are used between two days, of all documents that the caller may see.
create or replace function public.patternly_insights(p_workspace_id uuid, p_from date, p_to date) returns jsonb language sql stable set search_path = '' as $$
  with zone as materialized (select app.workspace_zone(p_workspace_id) as zone), made as materialized (
    select template_id, template_title, bulk_run_id, delivery_target, created_at, delivered_at,
      (created_at at time zone zone)::date as day, (delivered_at at time zone zone)::date as delivered_on
    from public.patternly_generated_documents, zone
    where workspace_id = p_workspace_id and created_at >= p_from::timestamp at time zone zone and created_at < (p_to + 1)::timestamp at time zone zone
  ), days as (
    select day, count(*) as made from made group by 1
  ), deliveries as (
    select delivered_on as day, count(*) as delivered from made where delivered_on is not null group by 1
  )
  select jsonb_build_object(
    'kpis', (select jsonb_build_object('documents', count(*), 'delivered', count(delivered_at), 'templates_used', count(distinct template_id),
      'from_lists', count(bulk_run_id)) from made),
    'days', (select jsonb_agg(jsonb_build_object('day', d::date, 'generated', coalesce(made, 0), 'delivered', coalesce(delivered, 0)) order by d)
      from generate_series(p_from, least(p_to, p_from + 366), interval '1 day') d
      left join days on days.day = d::date left join deliveries on deliveries.day = d::date),
    'templates', (select coalesce(jsonb_agg(to_jsonb(t) order by uses desc, template_title), '[]') from (
      select template_id, max(template_title) as template_title, count(*) as uses, count(delivered_at) as delivered, max(created_at) as last_used_at
      from made group by 1 order by 3 desc limit 50) t),
    'targets', (select coalesce(jsonb_agg(to_jsonb(t) order by count desc, target), '[]') from (
      select delivery_target as target, count(*) as count from made where delivery_target is not null group by 1) t))
$$;
select app.offer('public.patternly_insights(uuid,date,date)', 'authenticated');
