-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.juriva_hours(p_workspace_id uuid, p_from date, p_to date) returns jsonb language sql stable set search_path = '' as $$
  -- Summed up before they are joined: a year has hundreds of thousands of entries, and a few thousand matters.
  with sums as materialized (
    select project_id, count(*) as n, sum(hours) as hours, max(date) as latest,
      coalesce(sum(hours) filter (where is_billable), 0) as billable, coalesce(sum(hours * rate) filter (where is_billable), 0) as value,
      coalesce(sum(hours * rate) filter (where is_billable and invoice_id is null), 0) as unbilled
    from public.ledgra_time_entries
    where company_id = (select app.juriva_books(p_workspace_id)) and date between p_from and p_to and timer_started_at is null group by 1
  ), worked as materialized (
    select s.*, m.id as matter_id, m.title from sums s join public.juriva_matters m on m.project_id = s.project_id where m.workspace_id = p_workspace_id
  ), matters as materialized (
    select * from worked order by latest desc, title, matter_id limit 60
  ), newest as materialized (
    select e.id, w.matter_id, w.title from public.ledgra_time_entries e join worked w on w.project_id = e.project_id
    where e.company_id = (select app.juriva_books(p_workspace_id)) and e.date between p_from and p_to and e.timer_started_at is null
    order by e.date desc, e.id limit 200
  )
  select jsonb_build_object(
    'count', coalesce(sum(n), 0), 'minutes', coalesce(sum(hours), 0) * 60, 'billable_minutes', coalesce(sum(billable), 0) * 60,
    'value', coalesce(sum(value), 0), 'unbilled', coalesce(sum(unbilled), 0),
    'entries', (select coalesce(jsonb_agg(app.juriva_time(e, matter_id, title) order by e.date desc, e.id), '[]')
      from newest join public.ledgra_time_entries e using (id)),
    'matters', (select coalesce(jsonb_agg(jsonb_build_object('id', matter_id, 'title', title, 'count', n, 'minutes', hours * 60, 'value', value,
        'entries', (select jsonb_agg(app.juriva_time(e, matter_id, title) order by e.date desc, e.id) from (
          select * from public.ledgra_time_entries t where t.project_id = matters.project_id and t.date between p_from and p_to
            and t.timer_started_at is null order by t.date desc, t.id limit 5) e)) order by latest desc, title, matter_id), '[]')
      from matters))
  from worked
$$;

select app.offer('public.juriva_hours(uuid,date,date)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
