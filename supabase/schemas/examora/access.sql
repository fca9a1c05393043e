-- Only the team of the assessments gets in, and admins of the workspace: any other colleague may be a candidate tomorrow.
-- Reviewers grade what people wrote, without names, by functions alone; managers see the candidates; admins the requests for
-- more time, too.

create or replace function app.my_exam_workspaces(p_least text default 'manager') returns uuid[]
language sql stable security definer set search_path = '' as $$
  select app.my_workspaces('admin') || coalesce(array_agg(workspace_id), '{}') from public.examora_team_members
  where user_id = auth.uid() and workspace_id = any ((select app.my_workspaces())::uuid[])
    and array_position('{reviewer,manager,admin}', role) >= array_position('{reviewer,manager,admin}', p_least)
$$;

create or replace function app.require_exam(p_workspace_id uuid, p_least text default 'manager') returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  if coalesce(p_workspace_id <> all (app.my_exam_workspaces(p_least)), true) then
    raise exception 'This is for the team of the assessments. An admin can add you to it.' using errcode = '42501';
  end if;
end $$;

-- Candidates who are the caller: nobody finds what is about themselves, even once they were hired. Whoever is the whole team has
-- nobody who could look in their place. An address counts here even unproven, and so do earlier ones: they take rights, and give none.
create or replace function app.my_own_candidates() returns uuid[] language sql stable security definer set search_path = '' as $$
  with mine as materialized (
    select app.my_email() as email
    union select lower(email) from app.former_addresses where user_id = auth.uid()
    union select lower(trim(email)) from public.crewden_employees where account_id = auth.uid()
    union select lower(trim(a.email)) from public.crewden_applicants a join public.crewden_employees e on e.id = a.employee_id where e.account_id = auth.uid()
  )
  select coalesce(array_agg(c.id), '{}') from mine join public.examora_candidates c on lower(c.email) = mine.email
  where exists (
    select from public.workspace_members m where m.workspace_id = c.workspace_id and m.user_id <> auth.uid() and (app.role_rank(m.role) >= 3
      or exists (select from public.examora_team_members t where t.workspace_id = m.workspace_id and t.user_id = m.user_id and t.role <> 'reviewer')))
$$;

-- Those who hear of a candidate: the team's managers and admins, unless it is one of them.
create or replace function app.exam_people(p_workspace_id uuid, p_candidate_id uuid) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(t.user_id), '{}') from public.examora_team_members t join auth.users u on u.id = t.user_id
  where t.workspace_id = p_workspace_id and t.role <> 'reviewer'
    and lower(u.email) is distinct from (select lower(email) from public.examora_candidates where id = p_candidate_id)
$$;

create or replace function app.my_own_quizzes() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.examora_invitations where candidate_id = any ((select app.my_own_candidates())::uuid[])
$$;

-- What the caller has judged: "<candidate> <assessment>".
create or replace function app.my_scorecards() returns text[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(candidate_id || ' ' || coalesce(assessment_id::text, '')), '{}') from public.examora_scorecards
  where reviewer_id = auth.uid() and recommendation is not null
$$;

-- The condition for a table's rows, by the least place in the team. Rows about a person name the column that says whom:
-- "id" and "candidate_id", or "invitation_id".
create or replace function app.exam_rule(p_least text, p_person text) returns text language sql immutable set search_path = '' as $$
  select format('workspace_id = any ((select app.my_exam_workspaces(%L))::uuid[])', p_least) || case
    when p_person is null then ''
    else format(' and %I <> all ((select app.%I())::uuid[])', p_person, case p_person when 'invitation_id' then 'my_own_quizzes' else 'my_own_candidates' end) end
$$;

create or replace function app.protect_exam(
  p_table regclass, p_read text default 'manager', p_write text default 'manager', p_person text default null
) returns void language plpgsql set search_path = '' as $$
begin
  perform app.protect_by(p_table, app.exam_rule(p_read, p_person), app.exam_rule(p_write, p_person));
  perform app.keep_in_workspace(p_table);
end $$;

-- Rows that only functions write.
create or replace function app.show_exam(p_table regclass, p_read text default 'manager', p_person text default null) returns void
language plpgsql set search_path = '' as $$
begin
  perform app.lock_table(p_table);
  execute format('create policy read on %s for select to authenticated using (%s)', p_table, app.exam_rule(p_read, p_person));
end $$;

-- What the page may offer this person.
create or replace function public.examora_me(p_workspace_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'role', case when p_workspace_id = any (app.my_exam_workspaces('admin')) then 'admin' when p_workspace_id = any (app.my_exam_workspaces('manager')) then 'manager'
      when p_workspace_id = any (app.my_exam_workspaces('reviewer')) then 'reviewer' end,
    'hires', p_workspace_id = any (app.my_hiring_workspaces()))
$$;
select app.offer('public.examora_me(uuid)', 'authenticated');

create or replace function app.examora_setting(p_workspace_id uuid, p_name text) returns text
language sql stable security definer set search_path = '' as $$
  select app.setting('examora', (select settings from public.examora_settings where workspace_id = p_workspace_id), p_name)
$$;

-- Merges what one person changed, so that two admins don't undo each other's.
create or replace function public.examora_save_settings(p_workspace_id uuid, p_changes jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_before constant jsonb := (app.setting_defaults() -> 'examora') || coalesce((select settings from public.examora_settings where workspace_id = p_workspace_id), '{}');
  v public.examora_settings;
begin
  perform app.require_exam(p_workspace_id, 'admin');
  perform app.require_keys(p_changes, array(select jsonb_object_keys(app.setting_defaults() -> 'examora')));
  insert into public.examora_settings as s (workspace_id, settings, updated_by) values (p_workspace_id, p_changes, auth.uid())
  on conflict (workspace_id) do update set settings = s.settings || excluded.settings, updated_by = excluded.updated_by, updated_at = now()
  returning * into v;
  perform app.happened(v, 'changed', '{}', jsonb_build_object('changes', (
    select coalesce(jsonb_object_agg(key, jsonb_build_object('from', v_before -> key, 'to', value)), '{}') from jsonb_each(p_changes) where value <> v_before -> key)));
  return v.settings;
end $$;
select app.offer('public.examora_save_settings(uuid,jsonb)', 'authenticated');

-- Whoever takes people's data out of the system stands in the log.
create or replace function public.examora_exported(p_workspace_id uuid, p_what text, p_count int) returns void
language plpgsql security definer set search_path = '' as $$
declare s public.examora_settings;
begin
  perform app.require_exam(p_workspace_id);
  if p_what not in ('candidates', 'results') then raise exception 'Nobody exports “%” here.', p_what using errcode = 'PT422'; end if;
  insert into public.examora_settings (workspace_id) values (p_workspace_id) on conflict do nothing;
  select * into s from public.examora_settings where workspace_id = p_workspace_id;
  perform app.happened(s, 'exported', '{}', jsonb_build_object('what', p_what, 'count', p_count));
  if p_what = 'results' then
    perform app.tell_webhooks('examora', p_workspace_id, 'result.exported', jsonb_build_object('count', p_count));
  end if;
end $$;
select app.offer('public.examora_exported(uuid,text,integer)', 'authenticated');

create or replace function app.examora_follow_team() returns trigger language plpgsql security definer set search_path = '' as $$
declare v constant public.examora_team_members := coalesce(new, old);
begin
  if not exists (select from public.workspaces where id = v.workspace_id) then return null; end if;
  perform app.happened(v, case tg_op when 'INSERT' then 'added' when 'DELETE' then 'removed' else 'role_changed' end,
    case tg_op when 'DELETE' then '{}' else array[v.user_id] end, jsonb_build_object('person', app.person_label(v.user_id), 'role', v.role,
    'notice', case tg_op when 'INSERT' then 'You are part of the team for assessments now' else 'Your part in the team for assessments has changed' end));
  return null;
end $$;

-- A place in the team ends with that in the workspace, and doesn't come back with it.
create or replace function app.examora_end_place() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' or new.role = 'guest' then
    delete from public.examora_team_members where workspace_id = old.workspace_id and user_id = old.user_id;
  end if;
  return null;
end $$;

-- Pictures of questions lie below "<workspace>/examora/images/". Candidates get addresses of their own.
create or replace function app.examora_may_use_images(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select bool_and(app.as_id(split_part(path, '/', 1)) = any (app.my_exam_workspaces(case when p_write then 'manager' else 'reviewer' end))) from unnest(p_paths) path
$$;
