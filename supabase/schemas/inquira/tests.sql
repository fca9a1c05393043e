-- Tests that share a form's visitors out among its versions.

-- The version for a new visitor: that of a variant by its share while a test runs, else the one that was published last.
create or replace function app.inquira_next_version(p_form public.inquira_forms) returns uuid
language plpgsql volatile security definer set search_path = '' as $$
declare
  v_variants constant jsonb := (select variants from public.inquira_tests where form_id = p_form.id and status = 'running' order by started_at desc, id limit 1);
  v_draw double precision := random() * 100;
  v record;
begin
  for v in select (x ->> 'version_id')::uuid as version_id, (x ->> 'trafficPercent')::int as share from jsonb_array_elements(app.list(v_variants)) x loop
    v_draw := v_draw - v.share;
    if v_draw < 0 and exists (select from public.inquira_versions where id = v.version_id and form_id = p_form.id) then return v.version_id; end if;
  end loop;
  return p_form.version_id;
end $$;

-- How the variants of a form's tests do, since each test began.
create or replace function public.inquira_test_figures(p_workspace_id uuid)
returns table (test_id uuid, version_id uuid, views bigint, began bigint, submissions bigint, seconds double precision)
language sql stable set search_path = '' as $$
  select t.id, x.version_id, coalesce((
      select sum(v.views) from public.inquira_form_views v
      where v.version_id = x.version_id and v.day >= (t.started_at at time zone app.workspace_zone(p_workspace_id))::date
        and v.day <= coalesce((t.ended_at at time zone app.workspace_zone(p_workspace_id))::date, 'infinity')), 0)::bigint,
    count(r.id), count(r.id) filter (where not r.partial),
    avg(extract(epoch from r.submitted_at - r.began_at)) filter (where not r.partial)
  from public.inquira_tests t
  cross join lateral (select (e ->> 'version_id')::uuid as version_id from jsonb_array_elements(t.variants) e) x
  left join public.inquira_responses r on r.version_id = x.version_id and r.began_at between t.started_at and coalesce(t.ended_at, 'infinity')
  where t.workspace_id = p_workspace_id and t.started_at is not null
  group by t.id, x.version_id
$$;
select app.offer('public.inquira_test_figures(uuid)', 'authenticated');

-- Starts, pauses or ends a test. Ended with a winner, everybody gets that version from then on.
create or replace function public.inquira_run_test(p_id uuid, p_status text, p_winner text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_test public.inquira_tests;
  v_form public.inquira_forms;
begin
  select * into v_test from public.inquira_tests where id = p_id;
  v_form := app.inquira_form(v_test.form_id);
  if p_status = 'running' then
    if v_form.status <> 'published' then raise exception 'Publish the form first.' using errcode = 'PT409'; end if;
    if exists (select from public.inquira_tests where form_id = v_form.id and status = 'running' and id <> p_id) then
      raise exception 'Another test of this form is running.' using errcode = 'PT409';
    end if;
  end if;
  update public.inquira_tests set status = p_status, winner_id = p_winner,
    started_at = case when p_status = 'running' then coalesce(started_at, now()) else started_at end,
    ended_at = case when p_status = 'completed' then now() end
  where id = p_id and status <> 'completed';
  if not found then raise exception 'This test has ended.' using errcode = 'PT409'; end if;
  if p_winner is not null then
    update public.inquira_forms set version_id = (
      select id from public.inquira_versions where form_id = v_form.id and id::text = (
        select x ->> 'version_id' from jsonb_array_elements(v_test.variants) x where x ->> 'id' = p_winner))
    where id = v_form.id;
  end if;
end $$;
select app.offer('public.inquira_run_test(uuid,text,text)', 'authenticated');
