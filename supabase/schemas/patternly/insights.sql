-- How a workspace's templates are used between two days, of all documents that the caller may see. Each is looked at once.
create or replace function public.patternly_insights(p_workspace_id uuid, p_from date, p_to date) returns jsonb language sql stable set search_path = '' as $$
  with days as materialized (
    select d::date as day, n, d at time zone app.workspace_zone(p_workspace_id) as began
    -- The last one is only where the one before ends.
    from generate_series(p_from::timestamp, least(p_to, p_from + 366) + 1, interval '1 day') with ordinality s (d, n)
  ), bounds as materialized (
    select array_agg(began order by n) as began, min(began) as first, max(began) as last from days
  ), sums as materialized (
    -- What was made before these days and delivered on one of them counts as delivered.
    select grouping(made_on, delivered_on, template, delivery_target) as kind, made_on, delivered_on, template, delivery_target,
      min(template_id::text)::uuid as template_id,
      count(*) filter (where is_made) as count, count(*) filter (where is_delivered) as delivered,
      count(bulk_run_id) filter (where is_made) as from_lists, max(created_at) as last_at
    from (
      -- Templates that are gone go on by their titles.
      select d.*, coalesce(template_id::text, template_title) as template, width_bucket(created_at, (select began from bounds)) as made_on, width_bucket(delivered_at, (select began from bounds)) as delivered_on,
        created_at >= (select first from bounds) and created_at < (select last from bounds) as is_made,
        delivered_at >= (select first from bounds) and delivered_at < (select last from bounds) as is_delivered
      from public.patternly_generated_documents d
      where workspace_id = p_workspace_id and (created_at >= (select first from bounds) and created_at < (select last from bounds)
        or delivered_at >= (select first from bounds) and delivered_at < (select last from bounds))
    ) found
    group by grouping sets ((), (made_on), (delivered_on), (template), (delivery_target))
  )
  select jsonb_build_object(
    'kpis', (select jsonb_build_object('documents', count, 'delivered', delivered, 'from_lists', from_lists,
      'templates_used', (select count(*) from sums where kind = 13 and count > 0)) from sums where kind = 15),
    'days', (select jsonb_agg(jsonb_build_object('day', day, 'generated', coalesce(m.count, 0), 'delivered', coalesce(d.delivered, 0)) order by n)
      from days left join sums m on m.kind = 7 and m.made_on = n left join sums d on d.kind = 11 and d.delivered_on = n
      where n <= (select max(n) - 1 from days)),
    'templates', (select coalesce(jsonb_agg(to_jsonb(t) order by uses desc, template_title), '[]') from (
      select template_id, coalesce((select template_title from public.patternly_generated_documents d
          where d.workspace_id = p_workspace_id and d.template_id = s.template_id and d.created_at = s.last_at limit 1), template) as template_title,
        count as uses, delivered, last_at as last_used_at
      from sums s where kind = 13 order by count desc, template limit 50) t),
    'targets', (select coalesce(jsonb_agg(jsonb_build_object('target', delivery_target, 'count', delivered) order by delivered desc, delivery_target), '[]')
      from sums where kind = 14 and delivery_target is not null and delivered > 0))
$$;
select app.offer('public.patternly_insights(uuid,date,date)', 'authenticated');
