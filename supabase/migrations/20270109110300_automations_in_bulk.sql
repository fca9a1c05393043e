-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.heraldo_guard_automation() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_gap text;
begin
  -- The canvas finds a step by its id.
  select coalesce(jsonb_agg(case when coalesce(n ->> 'id', '') = '' then n || jsonb_build_object('id', 'step-' || gen_random_uuid()) else n end order by place), '[]')
  into new.nodes from jsonb_array_elements(new.nodes) with ordinality s (n, place) where jsonb_typeof(n) = 'object';
  if (select count(distinct n ->> 'id') < count(*) from jsonb_array_elements(new.nodes) n) then
    raise exception 'Two steps have the same id.' using errcode = '22023';
  end if;
  if tg_op = 'INSERT' then
    new.status := 'draft';
    new.stats := '{"total_entries": 0, "active_contacts": 0, "completed": 0, "conversion_rate": 0}';
    return new;
  end if;
  new.workspace_id := old.workspace_id;
  new.stats := old.stats;
  if new.status = 'active' and (new.status, new.nodes, new.trigger_type, new.trigger_config)
    is distinct from (old.status, old.nodes, old.trigger_type, old.trigger_config) and not app.is_quiet() then
    select gap into v_gap from app.heraldo_automation_gaps(new) order by step nulls first limit 1;
    if v_gap is not null then
      raise exception '%', v_gap || case when old.status = 'active' then ' Pause the automation to save it unfinished.' else '' end using errcode = 'PT409';
    end if;
  end if;
  return new;
end $$;

create or replace function app.heraldo_start(p_workspace_id uuid, p_trigger text, p_what text, p_ids uuid[]) returns void
language sql security definer set search_path = '' as $$
  select app.heraldo_enter(a, p_ids) from public.heraldo_automations a
  where a.workspace_id = p_workspace_id and a.status = 'active' and app.heraldo_trigger_of(a) = p_trigger
    and (app.heraldo_awaited(a) is not distinct from p_what or p_trigger = 'form' and app.heraldo_awaited(a) is null)
    and not app.is_quiet()
$$;

create or replace function app.heraldo_tell_readers(p_workspace_id uuid, p_events text[], p_ids uuid[], p_more jsonb default '{}') returns void
language plpgsql security definer set search_path = '' as $$
declare v_told jsonb[];
begin
  if not app.heraldo_hears(p_workspace_id, p_events) or app.is_quiet() then return; end if;
  v_told := array(
    select jsonb_build_object('subscriber', jsonb_build_object('id', id, 'email', email, 'first_name', first_name, 'last_name', last_name, 'tags', tags)) || p_more
    from public.heraldo_subscribers where id = any (p_ids));
  perform app.queue_deliveries('heraldo', p_workspace_id, w.id, event, v_told)
  from public.heraldo_webhook_endpoints w, unnest(p_events) event where w.workspace_id = p_workspace_id and w.is_active and event = any (w.events);
end $$;

create or replace function app.heraldo_readers_changed() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v record;
  -- An import, or a tag that gets another name.
  v_is_quiet constant boolean := app.is_quiet();
begin
  for v in
    select n.workspace_id, array_agg(n.id) as ids from before o join after n on n.id = o.id
    where o.unsubscribed_at is null and n.unsubscribed_at is not null group by 1
  loop
    perform app.heraldo_leave_for(v.workspace_id, v.ids, 'left');
    perform app.heraldo_tell_readers(v.workspace_id, '{subscriber.unsubscribed}', v.ids);
    perform app.heraldo_notify(v.workspace_id, 'subscriber_unsubscribed', '%s unsubscribed', null, null, array_length(v.ids, 1));
  end loop;
  if v_is_quiet then return null; end if;

  for v in
    select workspace_id, tag, is_added, array_agg(id) as ids from (
      select n.workspace_id, n.id, tag, true as is_added from before o join after n on n.id = o.id, unnest(n.tags) tag where o.tags <> n.tags and tag <> all (o.tags)
      union all
      select n.workspace_id, n.id, tag, false from before o join after n on n.id = o.id, unnest(o.tags) tag where o.tags <> n.tags and tag <> all (n.tags)
    ) change group by 1, 2, 3
  loop
    if v.is_added then
      perform app.heraldo_tell_readers(v.workspace_id, '{tag.added,subscriber.tag_added}', v.ids, jsonb_build_object('tag', v.tag));
      perform app.heraldo_start(v.workspace_id, 'tag', v.tag, v.ids);
    else
      perform app.heraldo_tell_readers(v.workspace_id, '{tag.removed}', v.ids, jsonb_build_object('tag', v.tag));
      perform app.heraldo_leave_for(v.workspace_id, v.ids, 'tag_removed', v.tag);
    end if;
  end loop;

  for v in
    select n.workspace_id, array_agg(n.id) as ids from before o join after n on n.id = o.id
    where (o.email, o.first_name, o.last_name, o.phone, o.custom_fields) is distinct from (n.email, n.first_name, n.last_name, n.phone, n.custom_fields) group by 1
  loop
    perform app.heraldo_tell_readers(v.workspace_id, '{subscriber.updated}', v.ids);
  end loop;
  return null;
end $$;

create or replace function public.heraldo_import_rows(
  p_workspace_id uuid, p_job jsonb, p_columns text[], p_mode text, p_rows jsonb, p_job_id uuid default null, p_audience_id uuid default null
) returns table (job_id uuid, imported int, updated int) language plpgsql security definer set search_path = '' as $$
declare
  v_ids uuid[];
  v_imported int;
  v_updated int;
  v_audience public.heraldo_audiences;
  v_is_quiet boolean;
begin
  if p_workspace_id <> all (app.my_workspaces('editor')) then
    raise exception 'Only editors of this workspace can import readers.' using errcode = '42501';
  end if;
  if jsonb_array_length(p_rows) > 500 then raise exception 'These are too many rows at once.' using errcode = 'PT413'; end if;
  job_id := p_job_id;
  if job_id is null then
    insert into public.heraldo_import_jobs (workspace_id, name, source, file_name, file_size, audience_name, tag_imports, total_rows, created_by, starts_automations)
    select p_workspace_id, coalesce(name, file_name, 'Import'), coalesce(source, 'csv'), file_name, coalesce(file_size, 0),
      (select a.name from public.heraldo_audiences a where a.id = p_audience_id), coalesce(tag_imports, '{}'), coalesce(total_rows, 0), auth.uid(), coalesce(starts_automations, false)
    from jsonb_populate_record(null::public.heraldo_import_jobs, p_job) returning id into job_id;
  elsif not exists (select from public.heraldo_import_jobs where id = p_job_id and workspace_id = p_workspace_id and status = 'processing') then
    raise exception 'This import has ended.' using errcode = 'PT409';
  end if;
  -- Old customers in a file aren't welcomed as new ones, unless whoever brings them in says so.
  v_is_quiet := not (select starts_automations from public.heraldo_import_jobs where id = job_id);
  perform set_config('app.is_quiet', case when v_is_quiet then 'on' else '' end, true);

  with row as (
    select distinct on (email) * from (
      select lower(trim(email)) as email, first_name, last_name, phone, tags, custom_fields
      from jsonb_to_recordset(p_rows) as r (email text, first_name text, last_name text, phone text, tags text[], custom_fields jsonb)) r
  ), changed as (
    update public.heraldo_subscribers s set
      first_name = case when 'first_name' = any (p_columns) and (p_mode = 'overwrite' or row.first_name <> '') then nullif(row.first_name, '') else s.first_name end,
      last_name = case when 'last_name' = any (p_columns) and (p_mode = 'overwrite' or row.last_name <> '') then nullif(row.last_name, '') else s.last_name end,
      phone = case when 'phone' = any (p_columns) and (p_mode = 'overwrite' or row.phone <> '') then nullif(row.phone, '') else s.phone end,
      tags = case when p_mode = 'overwrite' and 'tags' = any (p_columns) then coalesce(row.tags, '{}')
        else s.tags || array(select t from unnest(row.tags) t where t <> all (s.tags)) end,
      custom_fields = s.custom_fields || coalesce(row.custom_fields, '{}')
    from row where s.workspace_id = p_workspace_id and lower(s.email) = row.email and p_mode <> 'skip'
    returning s.id
  ), added as (
    insert into public.heraldo_subscribers (workspace_id, email, first_name, last_name, phone, tags, custom_fields, source)
    select p_workspace_id, email, nullif(first_name, ''), nullif(last_name, ''), nullif(phone, ''), coalesce(tags, '{}'), coalesce(custom_fields, '{}'), 'import'
    from row where not exists (select from public.heraldo_subscribers s where s.workspace_id = p_workspace_id and lower(s.email) = row.email)
    on conflict do nothing returning id
  )
  select (select count(*) from added), (select count(*) from changed), array(select id from added union all select id from changed)
  into v_imported, v_updated, v_ids;

  if p_audience_id is not null then
    select * into v_audience from public.heraldo_audiences where id = p_audience_id and workspace_id = p_workspace_id;
    -- Also those who were here before, which the way of the import doesn't change.
    perform app.heraldo_join(v_audience, array(
      select s.id from public.heraldo_subscribers s join jsonb_to_recordset(p_rows) as r (email text) on lower(s.email) = lower(trim(r.email))
      where s.workspace_id = p_workspace_id)) where v_audience.id is not null;
  end if;
  if v_is_quiet then
    perform app.heraldo_watch(a, false, v_ids) from public.heraldo_automations a where a.workspace_id = p_workspace_id and a.status = 'active';
    perform set_config('app.is_quiet', '', true);
  end if;
  imported := v_imported + v_updated;
  updated := v_updated;
  update public.heraldo_import_jobs j set imported = j.imported + v_imported + v_updated, updated = j.updated + v_updated,
    duplicates = j.duplicates + jsonb_array_length(p_rows) - v_imported - v_updated where id = job_id;
  return next;
end $$;

select app.offer('public.heraldo_import_rows(uuid,jsonb,text[],text,jsonb,uuid,uuid)', 'authenticated');

create or replace function public.heraldo_change_tag(p_workspace_id uuid, p_from text, p_to text default null) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_to constant text := nullif(trim(p_to), '');
  v_count int;
begin
  if p_workspace_id <> all (app.my_workspaces('editor')) then
    raise exception 'Only editors of this workspace can do that.' using errcode = '42501';
  end if;
  if v_to = p_from then return 0; end if;
  -- A tag by another name is no new one.
  perform set_config('app.is_quiet', 'on', true);
  if v_to is not null then
    update public.heraldo_subscribers set tags = array_replace(tags, p_from, v_to) || p_from
    where id in (select id from public.heraldo_subscribers where workspace_id = p_workspace_id and tags @> array[p_from] and v_to <> all (tags) limit 300);
    get diagnostics v_count = row_count;
    if v_count > 0 then return v_count; end if;
    perform app.heraldo_follow_tag(p_workspace_id, p_from, v_to);
  end if;
  update public.heraldo_subscribers set tags = array_remove(tags, p_from)
  where id in (select id from public.heraldo_subscribers where workspace_id = p_workspace_id and tags @> array[p_from] limit 300);
  get diagnostics v_count = row_count;
  return v_count;
end $$;

select app.offer('public.heraldo_change_tag(uuid,text,text)', 'authenticated');

create or replace function app.log_organization(p_organization_id uuid, p_type text, p_target_id uuid default null, p_metadata jsonb default '{}')
returns void language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  insert into public.organization_activity (organization_id, activity_type, actor_id, target_id, metadata)
  select id, p_type, auth.uid(), p_target_id, p_metadata from public.organizations
  where id = p_organization_id and (p_target_id is null or exists (select from auth.users where id = p_target_id))
  returning id into v_id;
  -- People hear by mail what others have done with their place.
  if v_id is not null and p_target_id <> auth.uid() and not app.is_quiet()
    and p_type in ('role_changed', 'member_removed', 'team_member_added', 'team_member_removed')
  then
    perform public.schedule_work('organization-event', jsonb_build_object('activityId', v_id));
  end if;
end $$;

create or replace function public.set_organization_roles(p_organization_id uuid, p_user_ids uuid[], p_role text) returns int
language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  perform app.require_org_admin(p_organization_id);
  perform set_config('app.is_quiet', case when cardinality(p_user_ids) > 1 then 'on' else '' end, true);
  update public.organization_roles set role = p_role where organization_id = p_organization_id and user_id = any (p_user_ids);
  get diagnostics v_count = row_count;
  perform set_config('app.is_quiet', '', true);
  if v_count < cardinality(p_user_ids) then
    raise exception 'Someone here has left the organization meanwhile. Nothing was changed.' using errcode = 'PT409';
  end if;
  return v_count;
end $$;

select app.offer('public.set_organization_roles(uuid,uuid[],text)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
