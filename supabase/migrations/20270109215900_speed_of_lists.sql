-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.changes(p_old anyelement, p_new anyelement, variadic p_columns text[]) returns jsonb
language sql stable security definer set search_path = '' as $$
  -- Materialized, or each column would have both records written anew.
  with r as materialized (select to_jsonb(p_old) as was, to_jsonb(p_new) as is_now)
  select jsonb_build_object('changes', coalesce(jsonb_object_agg(name, jsonb_build_object(
    'from', app.told_value(was -> name, workspace_id), 'to', app.told_value(is_now -> name, workspace_id))), '{}'))
  from r, app.as_id(is_now ->> 'workspace_id') workspace_id, unnest(p_columns) name
  where was -> name is distinct from is_now -> name
$$;

create or replace function app.my_meeting_types() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.meeting_types
  where created_by = auth.uid() and workspace_id = any ((select app.my_workspaces('editor'))::uuid[]) or workspace_id = any ((select app.my_workspaces('admin'))::uuid[])
$$;

create or replace function app.examora_tell_of_candidates() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.happened(array_agg(a::public.examora_candidates), 'added') from added a group by workspace_id;
  return null;
end $$;

create or replace function app.examora_follow_candidate() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.happened(new, 'changed', '{}', app.changes(old, new, 'name', 'email', 'status'));
  if (new.name, new.email) is distinct from (old.name, old.email) then
    update public.examora_invitations set candidate_name = new.name, candidate_email = new.email where candidate_id = new.id;
    update public.examora_results set candidate_name = new.name, candidate_email = new.email where candidate_id = new.id;
  end if;
  return null;
end $$;

create or replace function app.examora_waiting(p_workspace_id uuid) returns bigint language sql stable security definer set search_path = '' as $$
  select count(*) from public.examora_responses
  where workspace_id = p_workspace_id and awaits_grade and p_workspace_id = any (app.my_exam_workspaces('reviewer')) and invitation_id <> all ((select app.my_own_quizzes())::uuid[])
$$;

grant execute on function app.examora_waiting(uuid) to authenticated;

create or replace function public.examora_spread(p_workspace_id uuid, p_assessment_id uuid default null, p_since date default null) returns jsonb
language sql stable set search_path = '' as $$
  select jsonb_build_object('count', count(score), 'average', round(avg(score), 1), 'passed', count(*) filter (where passed),
    'p25', round(percentile_cont(0.25) within group (order by score)::numeric, 1), 'p50', round(percentile_cont(0.5) within group (order by score)::numeric, 1),
    'p75', round(percentile_cont(0.75) within group (order by score)::numeric, 1), 'p90', round(percentile_cont(0.9) within group (order by score)::numeric, 1),
    'buckets', array(select coalesce(n, 0) from generate_series(1, 10) b left join (
      select least(greatest(ceil(s / 10), 1), 10) as band, count(*) as n from unnest(array_agg(score) filter (where score is not null)) s group by 1
    ) s on band = b order by b))
  from public.examora_invitations
  where workspace_id = p_workspace_id and status = 'completed' and (p_assessment_id is null or assessment_id = p_assessment_id)
    and (p_since is null or completed_at >= (select p_since::timestamp at time zone app.workspace_zone(p_workspace_id)))
$$;

select app.offer('public.examora_spread(uuid,uuid,date)', 'authenticated');

create or replace function app.my_recordings() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.gatheron_recordings
  where deleted_at is null and (created_by = auth.uid() and workspace_id = any ((select app.my_workspaces())::uuid[]) or not is_private and workspace_id = any ((select app.my_workspaces('admin'))::uuid[]))
$$;

create or replace function public.delete_recordings(p_ids uuid[]) returns int language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  update public.gatheron_recordings set deleted_at = now() where id = any (p_ids) and id = any ((select app.my_recordings())::uuid[]);
  get diagnostics v_count = row_count;
  return v_count;
end $$;

select app.offer('public.delete_recordings(uuid[])', 'authenticated');

create or replace function app.heard_transcripts(p_workspace_id uuid, p_most int default null) returns table (id uuid, recording_id uuid, title text, recorded_at timestamptz)
language sql stable security definer set search_path = '' as $$
  select t.id, r.id, r.title, r.recorded_at from public.gatheron_recordings r join public.gatheron_transcripts t on t.recording_id = r.id
  where r.workspace_id = any ((select app.my_workspaces())::uuid[]) and (p_workspace_id is null or r.workspace_id = p_workspace_id) and r.deleted_at is null
    and (not r.is_private or r.created_by = auth.uid() or r.id = any ((select app.recordings_shared_with_me())::uuid[]))
  order by r.recorded_at desc, r.id limit p_most
$$;

create or replace function public.inkseal_retention_preview(p_policy_id uuid)
returns table (id uuid, title text, status text, ended_at timestamptz, is_held boolean)
language sql stable security definer set search_path = '' as $$
  select r.* from public.inkseal_retention_policies p, lateral app.retention_reach(p) r
  where p.id = p_policy_id and p.workspace_id = any ((select app.my_agreement_workspaces())::uuid[]) and r.id <> all ((select app.my_closed_agreements())::uuid[])
$$;

select app.offer('public.inkseal_retention_preview(uuid)', 'authenticated');

create or replace function public.inkseal_audit_events(
  p_workspace_id uuid, p_text text default '', p_actions text[] default '{}', p_action text default null, p_most integer default 500
) returns table (
  id uuid, document_id uuid, document_title text, action text, actor text, recipient text, ip_address text, created_at timestamptz
) language sql stable security definer set search_path = '' as $$
  select * from (
    select e.id, e.document_id, d.title, e.action,
      app.audit_actor(e.action, e.metadata, d.created_by, g.name, g.email) as actor,
      case when e.action in ('delivered', 'reminder_sent') then coalesce(g.name, g.email) end as recipient,
      e.ip_address, e.created_at
    from public.inkseal_audit_trail e
    join public.inkseal_documents d on d.id = e.document_id
    cross join lateral app.signer_then(e.signer_id, e.metadata, e.created_at) g
    where d.workspace_id = p_workspace_id and p_workspace_id = any (app.my_agreement_workspaces())
      and (p_action is null or e.action = p_action) and d.id <> all ((select app.my_closed_agreements())::uuid[])
  ) found
  where p_text = '' or action = any (p_actions)
    or strpos(lower(concat_ws(' | ', title, actor, recipient, ip_address)), lower(p_text)) > 0
  order by created_at desc, id limit least(p_most, 5000)
$$;

select app.offer('public.inkseal_audit_events(uuid,text,text[],text,integer)', 'authenticated');

create or replace function public.pactora_counterparties(p_workspace_id uuid, p_search text default '', p_from int default 0)
returns table (name text, company text, email text, contracts int, entries int, roles text[], statuses text[], latest_contract text, latest_at timestamptz)
language sql stable set search_path = '' as $$
  with named as materialized (
    select p.*, lower(p.name) as name_key, lower(coalesce(p.company, '')) as company_key, c.title, c.status
    from public.pactora_parties p join public.pactora_contracts c on c.id = p.contract_id
    where c.workspace_id = p_workspace_id
      and concat_ws(' ', p.name, p.company, p.email) ilike '%' || regexp_replace(trim(p_search), '([\\%_])', '\\\1', 'g') || '%'
  ),
  -- Of thousands, only those that are shown are put together.
  shown as (
    select name_key, company_key from named group by 1, 2
    order by count(*) desc, max(created_at) desc, 1, 2 offset greatest(p_from, 0) limit 100
  )
  select (array_agg(p.name order by p.created_at desc, p.id))[1], (array_agg(p.company order by p.created_at desc, p.id))[1],
    (array_agg(p.email order by p.created_at desc, p.id))[1], count(distinct p.contract_id)::int, count(*)::int,
    array(select r from unnest(array_agg(p.role order by p.created_at desc)) with ordinality u (r, n) group by r order by min(n)),
    array(select s from unnest(array_agg(app.pactora_signing(p.signing_status, p.status) order by p.created_at desc)) with ordinality u (s, n) group by s order by min(n)),
    (array_agg(p.title order by p.created_at desc, p.id))[1], max(p.created_at)
  from shown join named p using (name_key, company_key)
  group by name_key, company_key
  order by count(*) desc, max(p.created_at) desc, name_key, company_key
$$;

select app.offer('public.pactora_counterparties(uuid,text,int)', 'authenticated');

create or replace function public.pactora_party_figures(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  with named as materialized (
    select lower(p.name) as name, lower(coalesce(p.company, '')) as company, p.contract_id, p.signing_status, c.status
    from public.pactora_parties p join public.pactora_contracts c on c.id = p.contract_id where c.workspace_id = p_workspace_id)
  -- Groups are counted much faster than distinct values.
  select jsonb_build_object(
    'totalParties', (select count(*) from (select from named group by name, company) n),
    'totalCompanies', (select count(*) from (select from named where company <> '' group by company) n),
    'totalSigned', count(*) filter (where signing_status = 'signed'),
    'totalPending', count(*) filter (where app.pactora_signing(signing_status, status) = 'pending'),
    'totalContracts', (select count(*) from (select from named group by contract_id) n))
  from named
$$;

select app.offer('public.pactora_party_figures(uuid)', 'authenticated');

create or replace function public.workstep_my_tasks() returns setof jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_me constant uuid := auth.uid();
  -- It may still be yesterday where the reader is.
  v_day constant date := (now() at time zone 'UTC')::date - 1;
  -- Not joined: only so are the tasks read in the order of their index, and no more of them than are listed.
  v_projects constant uuid[] := array(
    select id from public.workstep_projects where status = 'active' and workspace_id = any ((select app.my_workspaces())::uuid[]));
begin
  return query with open as not materialized (
    select t.id, t.due_date, t.assignee_id, t.created_by from public.workstep_tasks t
    where t.project_id = any (v_projects) and not t.is_completed and t.deleted_at is null
  ), finished as not materialized (
    select t.id, t.completed_at, t.assignee_id, t.created_by from public.workstep_tasks t
    where t.project_id = any (v_projects) and t.is_completed and t.deleted_at is null
      -- Of what a file brought, nobody may know the day.
      and t.completed_at is not null
  ), listed as (
    (select o.id from open o where o.assignee_id = v_me and o.due_date >= v_day order by o.due_date, o.id limit 250)
    union (select o.id from open o where o.created_by = v_me and o.due_date >= v_day order by o.due_date, o.id limit 250)
    union (select o.id from open o where o.assignee_id = v_me and o.due_date < v_day order by o.due_date desc, o.id desc limit 100)
    union (select o.id from open o where o.created_by = v_me and o.due_date < v_day order by o.due_date desc, o.id desc limit 100)
    union (select o.id from open o where o.assignee_id = v_me and o.due_date is null order by o.id limit 100)
    union (select o.id from open o where o.created_by = v_me and o.due_date is null order by o.id limit 100)
    union (select f.id from finished f where f.assignee_id = v_me order by f.completed_at desc, f.id limit 50)
    union (select f.id from finished f where f.created_by = v_me order by f.completed_at desc, f.id limit 50)
  )
  select jsonb_strip_nulls(jsonb_build_object('id', t.id, 'project_id', t.project_id, 'title', t.title, 'status', t.status, 'priority', t.priority,
    'is_completed', t.is_completed, 'completed_at', t.completed_at, 'due_date', t.due_date, 'is_recurring', t.is_recurring,
    'is_for_others', nullif(t.assignee_id <> v_me, false), 'project_name', p.name, 'project_icon', p.icon, 'parent_title', u.title))
  from listed l join public.workstep_tasks t on t.id = l.id join public.workstep_projects p on p.id = t.project_id
  left join public.workstep_tasks u on u.id = t.parent_task_id
  order by t.is_completed, case when not t.is_completed then t.due_date end, t.completed_at desc, t.id;
end $$;

select app.offer('public.workstep_my_tasks()', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

drop trigger follow on public.examora_candidates;
create trigger follow after update on public.examora_candidates for each row execute function app.examora_follow_candidate();
create trigger tell_of_new after insert on public.examora_candidates referencing new table as added
  for each statement execute function app.examora_tell_of_candidates();
