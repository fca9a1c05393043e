-- What happens to the records of all apps: history, notices, webhooks and rules, told by one call.

-- From here on, a table's records have a history, which whoever may read a record reads as well:
--   p_called   what one of them is called: 'contract'
--   p_title    the column that names it
--   p_place    where in its app it opens: 'contracts/{id}', with any of its columns in braces
--   p_scope    the column of what it belongs to, such as a project, if that has a history of all its records
--   p_tells    columns that the app's webhooks are told besides; without this, they hear nothing
--   p_remains  the role from which a deleted record's history is read; without this, nobody reads it
create or replace function app.keep_history(
  p_table regclass, p_app text, p_called text, p_title text, p_place text,
  p_scope text default null, p_tells text[] default null, p_remains text default null
) returns void language plpgsql set search_path = '' as $$
declare v_table constant name := (select relname from pg_class where oid = p_table);
begin
  insert into app.histories (record_table, app, called, title_column, place, scope_column, tells)
  values (v_table, p_app, p_called, p_title, p_place, p_scope, p_tells);
  execute format('create policy %1$I on public.history for select to authenticated using (record_table = %1$L and not is_gone
    and exists (select from %2$s r where r.id = record_id and r.workspace_id = history.workspace_id))', v_table, p_table);
  -- A notice says what became of records, so it shows to whoever may read all of them.
  execute format('create policy %1$I on public.notices to authenticated using (record_table = %1$L and cardinality(record_ids) = (
    select count(*) from %2$s r where r.id = any (record_ids) and r.workspace_id = notices.workspace_id))', v_table, p_table);
  if p_remains is not null then
    execute format('create policy %I on public.history for select to authenticated
      using (record_table = %L and is_gone and workspace_id = any ((select app.my_workspaces(%L))::uuid[]))', v_table || ' gone', v_table, p_remains);
  end if;
  execute format('create trigger end_history after delete on %s referencing old table as gone
    for each statement execute function app.end_history()', p_table);
end $$;

-- Another record may get the id of a deleted one, and has a history of its own.
create or replace function app.end_history() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.history h set is_gone = true from gone
  where h.record_id = gone.id and h.record_table = tg_table_name and not h.is_gone
    -- A workspace that is being deleted takes it all along.
    and exists (select from public.workspaces where id = h.workspace_id);
  delete from public.notices where record_ids && array(select id from gone) and record_table = tg_table_name;
  return null;
end $$;

-- While records are imported, merged or moved as a whole, nobody is told and no rule acts.
create or replace function app.is_quiet() returns boolean language sql stable set search_path = '' as $$
  select coalesce(current_setting('app.is_quiet', true), '') = 'on'
$$;

-- Tells what happened to a record, or to an array of one workspace's records, once it is stored. Who did it is the caller, or
-- the rule that the setting app.actor names. Of the people given, those get a notice who are members, may read the record and
-- didn't do it themselves. The details go along to history, webhooks and rules, under names of the app's own. These have a
-- meaning:
--   by         who did it, where that is a person without an account
--   from, to   what was there before and after; of several columns at once, "changes" by app.changes
--   message    a text that belongs to it, such as a comment
--   notice     the notice in the app's own words, and "notices" about several: '%s contracts are yours now'
--   place      where the notice leads, if not to the record
--   severity   how the notice stands behind the bell: "warning", "critical"
-- Under what the record is called stands what webhooks are told of it besides.
-- A trigger for whole statements names the type: app.happened(array_agg(changed::public.pactora_contracts), …).
create or replace function app.happened(
  p_record anyelement, p_event text, p_people uuid[] default '{}', p_details jsonb default '{}'
) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_records constant jsonb[] := app.records_in(p_record);
  v_workspace_id constant uuid := v_records[1] ->> 'workspace_id';
  v_actor constant text := nullif(current_setting('app.actor', true), '');
  v_actor_id constant uuid := case when v_actor is null then auth.uid() end;
  v_details constant jsonb := coalesce(p_details, '{}') - '{by,notice,notices,place,severity}'::text[];
  v_kind app.histories;
  v_present uuid[];
begin
  -- An update that left these columns as they were.
  if v_records = '{}' or v_details -> 'changes' = '{}' then return; end if;
  v_kind := app.history_kind(pg_typeof(p_record)::text);

  execute format('select array(select id from public.%I where id = any ($1))', v_kind.record_table)
  into v_present using array(select (r ->> 'id')::uuid from unnest(v_records) r);
  insert into public.history
    (workspace_id, app, scope_id, record_table, record_id, record_title, event, actor_id, actor_name, details, is_gone)
  select v_workspace_id, split_part(v_kind.app, '/', 1), (r ->> v_kind.scope_column)::uuid, v_kind.record_table, (r ->> 'id')::uuid,
    left(r ->> v_kind.title_column, 500), p_event, v_actor_id,
    coalesce(v_actor, case when v_actor_id is null then p_details ->> 'by' else app.person_label(v_actor_id) end), v_details,
    (r ->> 'id')::uuid not in (select unnest(v_present))
  from unnest(v_records) with ordinality e (r, n) order by n;
  if app.is_quiet() then return; end if;

  perform app.add_notices(v_kind, v_records, p_event, p_people, p_details);
  if v_kind.tells is not null then
    perform app.tell_webhooks_of_each(split_part(v_kind.app, '/', 1), v_workspace_id, v_kind.called || '.' || p_event, array(
      select v_details || jsonb_build_object(v_kind.called, (
        select jsonb_object_agg(name, r -> name) from unnest(array['id', v_kind.title_column] || v_kind.tells) name)
        || coalesce(v_details -> v_kind.called, '{}'))
      from unnest(v_records) r));
  end if;
  perform app.start_rules(v_kind.app, v_workspace_id, r, p_event, v_details) from unnest(v_records) r
  -- Most have none, and thousands of records may be told of at once.
  where exists (select from public.rules where workspace_id = v_workspace_id and app = v_kind.app and event = p_event and is_active);
end $$;

-- Only the notice, with the same arguments: for a day that comes near, or for people who hear of one event in other words.
create or replace function app.notify(
  p_record anyelement, p_event text, p_people uuid[], p_details jsonb default '{}'
) returns void language plpgsql security definer set search_path = '' as $$
declare v_records constant jsonb[] := app.records_in(p_record);
begin
  if v_records = '{}' or app.is_quiet() then return; end if;
  perform app.add_notices(app.history_kind(pg_typeof(p_record)::text), v_records, p_event, p_people, p_details);
end $$;

create or replace function app.records_in(p_record anyelement) returns jsonb[] language plpgsql stable set search_path = '' as $$
declare v_records constant jsonb[] := array(select jsonb_array_elements(
  case when pg_typeof(p_record)::text like '%[]' then to_jsonb(p_record) else jsonb_build_array(p_record) end));
begin
  if (select count(distinct r ->> 'workspace_id') from unnest(v_records) r) > 1 then
    raise exception 'These records belong to several workspaces. Tell of each by itself.';
  end if;
  return v_records;
end $$;

create or replace function app.history_kind(p_type text) returns app.histories language plpgsql stable security definer set search_path = '' as $$
declare v_kind app.histories;
begin
  select * into v_kind from app.histories where record_table = substring(p_type from '(\w+)(\[\])?$');
  if v_kind.app is null then raise exception 'There is no app.keep_history for %.', p_type; end if;
  return v_kind;
end $$;

-- Everybody of a workspace but its guests, for what all of them should hear. Whoever may not read a record gets no notice of it.
create or replace function app.workspace_team(p_workspace_id uuid) returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(user_id), '{}') from public.workspace_members where workspace_id = p_workspace_id and role <> 'guest'
$$;

-- One notice for each person, however many records it is about. It names the first ten.
create or replace function app.add_notices(p_kind app.histories, p_records jsonb[], p_event text, p_people uuid[], p_details jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_count constant int := cardinality(p_records);
  v_event constant text := replace(p_event, '_', ' ');
  v_doer constant uuid := case when coalesce(current_setting('app.actor', true), '') = '' then auth.uid() end;
begin
  if coalesce(array_remove(array_remove(p_people, null), v_doer), '{}') = '{}' then return; end if;
  insert into public.notices (user_id, workspace_id, app, event, title, message, severity, place, record_table, record_ids)
  select user_id, workspace_id, split_part(p_kind.app, '/', 1), p_event,
    left(case v_count
      when 1 then coalesce(p_details ->> 'notice', upper(left(p_kind.called, 1)) || substr(p_kind.called, 2) || ' ' || v_event)
      else format(coalesce(p_details ->> 'notices', '%s ' || p_kind.called || 's ' || v_event), v_count) end, 500),
    left(coalesce(p_details ->> 'message', (
      select string_agg(r ->> p_kind.title_column, ', ') from unnest(p_records[:10]) r) || case when v_count > 10 then ' …' else '' end, ''), 1000),
    coalesce(p_details ->> 'severity', 'info'),
    -- Of several records, the place before theirs.
    nullif(coalesce(p_details ->> 'place', app.fill_place(
      case v_count when 1 then p_kind.place else regexp_replace(p_kind.place, '(^|[/?])[^/?]*\{id\}.*', '') end, p_records[1])), ''),
    p_kind.record_table, array(select (r ->> 'id')::uuid from unnest(p_records[:10]) r)
  from public.workspace_members
  where workspace_id = (p_records[1] ->> 'workspace_id')::uuid and user_id = any (p_people) and user_id is distinct from v_doer and role <> 'guest';
  delete from public.notices where id in (
    select id from public.notices where created_at < now() - interval '90 days' limit 100 for update skip locked);
end $$;

-- An unread notice, for a letter that tells of it: nothing, where whom it is for may no longer see it, or never could.
create or replace function public.notice_to_mail(p_id uuid) returns setof public.notices language plpgsql set search_path = '' as $$
declare v_user_id constant uuid := (select user_id from public.notices where id = p_id and not is_read);
begin
  if v_user_id is null then return; end if;
  perform app.act_as(v_user_id);
  return query select * from public.notices where id = p_id;
  perform app.act_as(null);
end $$;
select app.offer('public.notice_to_mail(uuid)', 'service_role');

-- "contracts/{id}" for a record.
create or replace function app.fill_place(p_place text, p_record jsonb) returns text language sql immutable set search_path = '' as $$
  select string_agg(case when n % 2 = 1 then part else p_record ->> part end, '' order by n)
  from regexp_split_to_table(p_place, '[{}]') with ordinality s (part, n)
$$;

-- Which of these columns an update changed, for the details of app.happened. People go by the name that they have today.
create or replace function app.changes(p_old anyelement, p_new anyelement, variadic p_columns text[]) returns jsonb
language sql stable security definer set search_path = '' as $$
  -- Materialized, or each column would have both records written anew.
  with r as materialized (select to_jsonb(p_old) as was, to_jsonb(p_new) as is_now)
  select jsonb_build_object('changes', coalesce(jsonb_object_agg(name, jsonb_build_object(
    'from', app.told_value(was -> name, workspace_id), 'to', app.told_value(is_now -> name, workspace_id))), '{}'))
  from r, app.as_id(is_now ->> 'workspace_id') workspace_id, unnest(p_columns) name
  where was -> name is distinct from is_now -> name
$$;

-- Only people of the workspace: anybody can write the id of a stranger into a title.
create or replace function app.told_value(p_value jsonb, p_workspace_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select case when jsonb_typeof(p_value) <> 'string' then p_value
    else coalesce((
      select to_jsonb(app.person_label(user_id)) from (
        select workspace_id, user_id from public.workspace_members union all select workspace_id, user_id from public.former_colleagues) p
      where workspace_id = p_workspace_id and user_id = app.as_id(p_value #>> '{}') limit 1), to_jsonb(left(p_value #>> '{}', 500))) end
$$;
