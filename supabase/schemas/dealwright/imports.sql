-- Records that come from another CRM, known by their ids there.

-- Adds what is new, and changes only what nobody changed here since. A record that was deleted here stays so.
create or replace function app.dealwright_take(p_workspace_id uuid, p_source text, p_kind text, p_rows jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_table constant text := 'public.dealwright_' || case p_kind when 'activity' then 'activities' else p_kind || 's' end;
  v_row jsonb;
  v_values jsonb;
  v_link public.dealwright_outside_records;
  v_now jsonb;
  v_typed jsonb;
  v_change jsonb;
  v_columns text;
  v_title text;
  v_counts jsonb := '{"created": 0, "updated": 0, "errors": 0}';
  v_action text;
  v_reason text;
begin
  for v_row in select * from jsonb_array_elements(p_rows) loop
    v_values := v_row -> 'values';
    v_title := coalesce(v_values ->> 'title', nullif(v_values ->> 'name', ''), v_values ->> 'email', '');
    v_action := null;
    v_now := null;
    begin
      select * into v_link from public.dealwright_outside_records
      where workspace_id = p_workspace_id and source = p_source and kind = p_kind and outside_id = v_row ->> 'id' for update;
      if v_link.record_id is null then
        -- Somebody entered it here by hand already: only what is empty there is filled.
        select id into v_link.record_id from public.dealwright_contacts
        where p_kind = 'contact' and workspace_id = p_workspace_id and deleted_at is null and email <> '' and lower(email) = lower(v_values ->> 'email')
        union all select id from public.dealwright_pipelines
        where p_kind = 'pipeline' and workspace_id = p_workspace_id and lower(name) = lower(v_values ->> 'name')
        union all select id from public.dealwright_stages
        where p_kind = 'stage' and pipeline_id::text = v_values ->> 'pipeline_id' and lower(name) = lower(v_values ->> 'name') limit 1;
        if v_link.record_id is null then
          v_link.record_id := gen_random_uuid();
          v_values := v_values || jsonb_build_object('id', v_link.record_id, 'workspace_id', p_workspace_id);
          select string_agg(quote_ident(key), ', ') into v_columns from jsonb_object_keys(v_values) key;
          execute format('insert into %1$s (%2$s) select %2$s from jsonb_populate_record(null::%1$s, $1)', v_table, v_columns) using v_values;
          -- There, deals are won in any stage; here, the last one is theirs.
          if p_kind = 'pipeline' then
            insert into public.dealwright_stages (workspace_id, pipeline_id, name, color, position)
            values (p_workspace_id, v_link.record_id, 'Won', '#10b981', 1000000);
          end if;
          v_action := 'created';
          v_link.written := v_row -> 'values';
        else
          execute format('select to_jsonb(r) from %s r where id = $1', v_table) into v_now using v_link.record_id;
          select coalesce(jsonb_object_agg(key, v_now -> key), '{}') into v_link.written from jsonb_object_keys(v_values) key
          where coalesce(v_now ->> key, '') = '';
        end if;
        insert into public.dealwright_outside_records (workspace_id, source, kind, outside_id, record_id, written)
        values (p_workspace_id, p_source, p_kind, v_row ->> 'id', v_link.record_id, v_link.written);
      end if;

      if v_action is null then
        execute format('select to_jsonb(r) from %s r where id = $1 and workspace_id = $2', v_table) into v_now using v_link.record_id, p_workspace_id;
        if v_now is not null and v_now ->> 'deleted_at' is null then
          execute format('select to_jsonb(jsonb_populate_record(null::%s, $1))', v_table) into v_typed using v_link.written;
          select jsonb_object_agg(key, value), string_agg(quote_ident(key), ', ') into v_change, v_columns from jsonb_each(v_values)
          where v_link.written ? key and value <> v_link.written -> key and v_now -> key = v_typed -> key;
          if v_change is not null then
            execute format('update %1$s set (%2$s) = (select %2$s from jsonb_populate_record(null::%1$s, $1)) where id = $2', v_table, v_columns)
            using v_change, v_link.record_id;
            update public.dealwright_outside_records set written = written || v_change
            where workspace_id = p_workspace_id and source = p_source and kind = p_kind and outside_id = v_row ->> 'id';
            v_action := 'updated';
          end if;
        end if;
      end if;
      v_reason := null;
    exception when others then
      -- One record that can't be stored holds up none of the others, and is named.
      v_action := 'error';
      v_reason := sqlerrm;
    end;
    if v_action is not null then
      v_counts := jsonb_set(v_counts, array[case v_action when 'error' then 'errors' else v_action end],
        to_jsonb((v_counts ->> case v_action when 'error' then 'errors' else v_action end)::int + 1));
      insert into public.dealwright_import_log (workspace_id, action, entity_type, details, pipedrive_id)
      values (p_workspace_id, v_action, p_kind, left(concat_ws(': ', nullif(v_title, ''), v_reason), 500), v_row ->> 'id');
    end if;
  end loop;
  return v_counts;
end $$;

-- Begins an import, or goes on with one that was stopped. Admins alone: it can fill the whole CRM.
create or replace function public.dealwright_start_pipedrive(p_workspace_id uuid, p_options jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v_import public.dealwright_pipedrive;
begin
  perform app.dealwright_require(p_workspace_id, 'admin');
  select * into v_import from public.dealwright_pipedrive where workspace_id = p_workspace_id for update;
  if v_import.workspace_id is null then raise exception 'Pipedrive isn’t connected yet.' using errcode = 'PT422'; end if;
  if v_import.step is null then
    delete from public.dealwright_import_log where workspace_id = p_workspace_id;
    update public.dealwright_pipedrive set step = 'setup', place = '', sync_stats = '{}', error = null, options = p_options,
      started_by = auth.uid(), started_at = now(), finished_at = null where workspace_id = p_workspace_id;
    perform app.dealwright_note(p_workspace_id, 'imported', 'pipeline', null, v_import.company || ' in Pipedrive');
  elsif v_import.error is null and v_import.updated_at > now() - interval '1 minute' then
    raise exception 'The import is running already.' using errcode = 'PT409';
  else
    -- It goes on where it was stopped.
    update public.dealwright_pipedrive set error = null where workspace_id = p_workspace_id;
  end if;
  perform public.schedule_work('dealwright-pipedrive', jsonb_build_object('workspace_id', p_workspace_id, 'lane', p_workspace_id));
end $$;
select app.offer('public.dealwright_start_pipedrive(uuid,jsonb)', 'authenticated');

-- The key to the company's Pipedrive, which nobody reads again. Another company's begins anew.
create or replace function public.dealwright_connect_pipedrive(p_workspace_id uuid, p_token text, p_company text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.dealwright_pipedrive as p (workspace_id, token, company) values (p_workspace_id, p_token, p_company)
  on conflict (workspace_id) do update set token = excluded.token, company = excluded.company, error = null,
    step = case when p.company = excluded.company then p.step end;
  insert into public.dealwright_integration_connections (workspace_id, provider, status, config, last_sync_at)
  values (p_workspace_id, 'pipedrive', 'connected', jsonb_build_object('company', p_company), null)
  on conflict (workspace_id, provider) do update set status = excluded.status, config = excluded.config, error_message = null;
end $$;
select app.offer('public.dealwright_connect_pipedrive(uuid,text,text)', 'service_role');

-- Writes a part of an import and where it stands next, together: what is sent again after a stop counts once.
create or replace function public.dealwright_step_pipedrive(p_workspace_id uuid, p_stood_at text, p_kind text, p_rows jsonb, p_next jsonb) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_import public.dealwright_pipedrive;
  v_counts jsonb := '{}';
  v_stats jsonb;
  v_noun constant text := case p_kind when 'activity' then 'activities' else p_kind || 's' end;
begin
  select * into v_import from public.dealwright_pipedrive where workspace_id = p_workspace_id for update;
  if v_import.step is null or v_import.step || ' ' || v_import.place <> p_stood_at then return false; end if;
  v_stats := v_import.sync_stats;
  if p_kind is not null then
    perform set_config('app.is_quiet', 'on', true);
    v_counts := app.dealwright_take(p_workspace_id, 'pipedrive', p_kind, p_rows);
    perform set_config('app.is_quiet', '', true);
    v_stats := v_stats || jsonb_build_object(
      v_noun || '_processed', coalesce((v_stats ->> (v_noun || '_processed'))::int, 0) + jsonb_array_length(p_rows),
      v_noun || '_created', coalesce((v_stats ->> (v_noun || '_created'))::int, 0) + (v_counts ->> 'created')::int,
      v_noun || '_updated', coalesce((v_stats ->> (v_noun || '_updated'))::int, 0) + (v_counts ->> 'updated')::int,
      'errors', coalesce((v_stats ->> 'errors')::int, 0) + (v_counts ->> 'errors')::int);
    if p_kind = 'stage' then v_stats := v_stats || jsonb_build_object('stages_imported', v_stats -> 'stages_processed'); end if;
  end if;
  update public.dealwright_pipedrive set step = p_next ->> 'step', place = coalesce(p_next ->> 'place', ''),
    sync_stats = v_stats || coalesce(p_next -> 'stats', '{}'), error = null,
    finished_at = case when p_next ->> 'step' is null then now() end
  where workspace_id = p_workspace_id;
  update public.dealwright_integration_connections set last_sync_at = now(), error_message = null,
    status = case when p_next ->> 'step' is null then 'connected' else 'syncing' end
  where workspace_id = p_workspace_id and provider = 'pipedrive';
  if p_next ->> 'step' is null then
    perform app.notify(c, 'import', app.dealwright_listeners(p_workspace_id, 'import', v_import.started_by), jsonb_build_object(
      'notice', 'The import from Pipedrive is done', 'message',
      format('%s deals and %s contacts are new', coalesce(v_stats ->> 'deals_created', '0'), coalesce(v_stats ->> 'contacts_created', '0'))))
    from public.dealwright_integration_connections c where workspace_id = p_workspace_id and provider = 'pipedrive';
  end if;
  return true;
end $$;
select app.offer('public.dealwright_step_pipedrive(uuid,text,text,jsonb,jsonb)', 'service_role');

-- The open deal and the contact behind each address of a calendar event.
create or replace function public.dealwright_known_people(p_workspace_id uuid, p_emails text[]) returns table (email text, contact_id uuid, deal_id uuid)
language sql stable security definer set search_path = '' as $$
  select distinct on (lower(c.email)) lower(c.email), c.id, (
    select d.id from public.dealwright_deals d
    where d.workspace_id = p_workspace_id and d.contact_id = c.id and d.deleted_at is null
    order by d.outcome = 'open' desc, d.updated_at desc limit 1)
  from public.dealwright_contacts c
  where c.workspace_id = p_workspace_id and c.deleted_at is null and lower(c.email) = any (p_emails) order by lower(c.email), c.created_at
$$;
select app.offer('public.dealwright_known_people(uuid,text[])', 'service_role');

-- Writes what a look into somebody's calendar changed here, each event with its activity.
create or replace function public.dealwright_settle_outlook(p_user_id uuid, p_workspace_id uuid, p_changes jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v jsonb;
  v_id uuid;
begin
  for v in select * from jsonb_array_elements(p_changes) loop
    v_id := (v ->> 'activity_id')::uuid;
    if v ? 'values' then
      insert into public.dealwright_activities (id, workspace_id, deal_id, type, title, description, scheduled_at, completed_at, created_by)
      values (v_id, p_workspace_id, (v #>> '{values,deal_id}')::uuid, 'meeting', left(v #>> '{values,title}', 1000), coalesce(v #>> '{values,description}', ''),
        (v #>> '{values,scheduled_at}')::timestamptz, (v #>> '{values,completed_at}')::timestamptz, p_user_id)
      on conflict (id) do update set title = excluded.title, description = excluded.description, scheduled_at = excluded.scheduled_at
      where dealwright_activities.workspace_id = p_workspace_id;
    end if;
    if v -> 'is_gone' = 'true' then
      delete from public.dealwright_outlook_events where user_id = p_user_id and workspace_id = p_workspace_id and event_id = v ->> 'event_id';
      if v -> 'removes' = 'true' then
        delete from public.dealwright_activities where id = v_id and workspace_id = p_workspace_id and completed_at is null;
      end if;
    else
      insert into public.dealwright_outlook_events (user_id, workspace_id, event_id, activity_id, agreed)
      values (p_user_id, p_workspace_id, v ->> 'event_id', v_id, v -> 'agreed')
      on conflict (user_id, workspace_id, event_id) do update set agreed = excluded.agreed;
    end if;
  end loop;
end $$;
select app.offer('public.dealwright_settle_outlook(uuid,uuid,jsonb)', 'service_role');

-- Somebody's own meetings that their calendar doesn't know yet.
create or replace function public.dealwright_unsynced_meetings(p_user_id uuid, p_workspace_id uuid, p_until timestamptz) returns setof public.dealwright_activities
language sql stable security definer set search_path = '' as $$
  select a.* from public.dealwright_activities a
  where a.workspace_id = p_workspace_id and a.created_by = p_user_id and a.type = 'meeting' and a.completed_at is null and a.deleted_at is null
    and a.scheduled_at between now() and p_until
    and not exists (select from public.dealwright_outlook_events e where e.activity_id = a.id and e.user_id = p_user_id)
  order by a.scheduled_at limit 100
$$;
select app.offer('public.dealwright_unsynced_meetings(uuid,uuid,timestamp with time zone)', 'service_role');
