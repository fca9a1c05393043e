-- A practice in figures, all counted from its rows.

-- On schedule is an open matter in which nothing is late.
create or replace function public.juriva_figures(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  with today as materialized (
    select day, date_trunc('month', day)::date as month, (date_trunc('month', day) - interval '1 month')::date as last_month
    from (select app.workspace_day(p_workspace_id) as day) d
  ), counted as materialized (
    select status, practice_area, opened_on >= month as is_new, opened_on >= last_month and opened_on < month as was_new, count(*) as n
    from public.juriva_matters, today where workspace_id = p_workspace_id group by 1, 2, 3, 4
  ), late as materialized (
    select e.matter_id from public.juriva_events e join public.juriva_matters m on m.id = e.matter_id
    where e.workspace_id = p_workspace_id and e.done_at is null and e.due_at < now() and m.status <> 'closed' group by 1
  )
  select jsonb_build_object(
    'statuses', (select coalesce(jsonb_object_agg(status, n), '{}') from (select status, sum(n) as n from counted group by 1) s),
    'practices', (select coalesce(jsonb_object_agg(practice_area, n), '{}') from (select practice_area, sum(n) as n from counted where status <> 'closed' group by 1) s),
    'open', (select coalesce(sum(n) filter (where status <> 'closed'), 0) from counted),
    'opened', (select coalesce(sum(n) filter (where is_new), 0) from counted),
    'openedBefore', (select coalesce(sum(n) filter (where was_new), 0) from counted),
    'late', (select count(*) from late),
    'dueSoon', (select due_soon from app.juriva_count_dates(p_workspace_id)),
    'conflicts', (select count(*) from public.juriva_conflicts where workspace_id = p_workspace_id and resolved_at is null and waived_at is null),
    'byMonth', (select jsonb_agg(jsonb_build_object('month', to_char(m, 'YYYY-MM'), 'opened', coalesce(opened, 0), 'closed', coalesce(closed, 0)) order by m)
      from today cross join generate_series(month - interval '11 months', month, interval '1 month') m
      left join (select date_trunc('month', opened_on) as at, count(*) as opened from public.juriva_matters
        where workspace_id = p_workspace_id and opened_on >= (select month - interval '11 months' from today) group by 1) o on o.at = m
      left join (select date_trunc('month', closed_on) as at, count(*) as closed from public.juriva_matters
        where workspace_id = p_workspace_id and closed_on >= (select month - interval '11 months' from today) group by 1) c on c.at = m))
$$;
select app.offer('public.juriva_figures(uuid)', 'authenticated');

-- What waits in the app's places.
create or replace function public.juriva_waiting(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object(
    'late', (select late from app.juriva_count_dates(p_workspace_id)),
    'conflicts', (select count(*) from public.juriva_conflicts where workspace_id = p_workspace_id and resolved_at is null and waived_at is null),
    'unread', (select count(*) from public.juriva_threads t left join public.juriva_thread_marks k on k.thread_id = t.id and k.user_id = auth.uid()
      where t.workspace_id = p_workspace_id and t.last_by is distinct from auth.uid() and t.last_at > coalesce(k.read_at, '-infinity')
        and not coalesce(k.is_archived, false) and (t.channel <> 'internal' or auth.uid() = any (t.participants || t.created_by))))
$$;
select app.offer('public.juriva_waiting(uuid)', 'authenticated');
