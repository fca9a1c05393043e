-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.stamp_row() returns trigger language plpgsql set search_path = '' as $$
declare
  v_once constant text[] := tg_argv[0];
  v_new constant jsonb := to_jsonb(new);
  v_old constant jsonb := case when tg_op = 'UPDATE' then to_jsonb(old) else '{}' end;
  v_status constant text := case
    when v_new -> 'status' is distinct from v_old -> 'status' then v_new ->> 'status' end;
  v_decides constant boolean := v_status = any ('{approved,accepted,declined,rejected,denied}');
  v_stamps jsonb := '{}';
  v_column text;
  v_act text;
  v_stamp jsonb;
begin
  foreach v_column in array v_once || tg_argv[1]::text[] loop
    v_act := left(v_column, -3);
    v_stamp := case when v_column like '%\_at' then to_jsonb(now()) else coalesce(to_jsonb(auth.uid()), 'null') end;
    if v_column = any (v_once) then
      if tg_op = 'UPDATE' then v_stamp := v_old -> v_column; end if;
    elsif v_act = 'decided' and v_status = 'pending' then
      v_stamp := 'null';
    elsif v_act = 'updated' or v_act = v_status or v_act = 'decided' and v_decides then
      null;
    elsif v_new ->> v_column is null or v_new -> v_column = v_old -> v_column then
      continue;
    end if;
    continue when v_stamp = v_new -> v_column;
    continue when v_column like '%\_at' and tg_op = 'INSERT' and v_new ->> v_column is not null
      -- What comes from a backup has happened already. Elsewhere, a company may be a customer's name.
      and (current_setting('app.restoring', true) = 'on' or app.is_new_company(app.as_id(v_new ->> 'company_id')));
    v_stamps := v_stamps || jsonb_build_object(v_column, v_stamp);
  end loop;
  return jsonb_populate_record(new, v_stamps);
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

  -- Whoever left elsewhere gets no mail here either. Only the readers themselves take that back.
  insert into public.heraldo_suppressions (workspace_id, value, reason, source, created_at)
  select distinct on (2) p_workspace_id, lower(trim(email)), stopped_because,
    case when stopped_because in ('unsubscribed', 'complaint') then 'reader' else 'import' end, least(coalesce(stopped_at, now()), now())
  from jsonb_to_recordset(p_rows) as r (email text, stopped_because text, stopped_at timestamptz)
  where stopped_because in ('unsubscribed', 'complaint', 'hard_bounce', 'legal') and app.is_address(lower(trim(email)))
  on conflict (workspace_id, entry_type, value) do nothing;

  with row as (
    select distinct on (email) * from (
      select lower(trim(email)) as email, first_name, last_name, phone, tags, custom_fields, lifecycle_stage,
        least(subscribed_at, now()) as subscribed_at, case when stopped_at > now() then now() else stopped_at end as stopped_at, stopped_because, greatest(least(engagement_score, 100), 0) as engagement_score
      from jsonb_to_recordset(p_rows) as r (email text, first_name text, last_name text, phone text, tags text[], custom_fields jsonb,
        lifecycle_stage text, subscribed_at timestamptz, stopped_at timestamptz, stopped_because text, engagement_score numeric)) r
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
    insert into public.heraldo_subscribers (workspace_id, email, first_name, last_name, phone, tags, custom_fields, source,
      lifecycle_stage, engagement_score, subscribed_at, unsubscribed_at, bounce_type)
    select p_workspace_id, email, nullif(first_name, ''), nullif(last_name, ''), nullif(phone, ''), coalesce(tags, '{}'), coalesce(custom_fields, '{}'), 'import',
      coalesce(lifecycle_stage, 'new'), coalesce(engagement_score, 0), coalesce(subscribed_at, now()),
      case when stopped_because is distinct from 'hard_bounce' then stopped_at end, case when stopped_because = 'hard_bounce' then 'hard' end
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

create or replace function app.tell_of_agreement(p_document public.inkseal_documents, p_event text, p_signer jsonb default null) returns void
language sql security definer set search_path = '' as $$
  select app.tell_webhooks('inkseal', p_document.workspace_id, 'agreement.' || p_event, jsonb_strip_nulls(jsonb_build_object(
    'agreement', jsonb_build_object('id', p_document.id, 'title', p_document.title, 'status', p_document.status,
      'document_type', p_document.document_type, 'created_at', p_document.created_at, 'expires_at', p_document.expires_at,
      'completed_at', p_document.completed_at),
    'signer', p_signer)))
$$;

create or replace function app.follow_event() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_event text := case new.action when 'signed_in_person' then 'signed' when 'completed_in_person' then 'completed' else new.action end;
  v_document public.inkseal_documents;
  v_signer public.inkseal_signers;
  v_result public.inkseal_workflow_step_results;
begin
  select * into v_document from public.inkseal_documents where id = new.document_id;
  if v_document.id is null then return null; end if;
  select * into v_signer from public.inkseal_signers where id = new.signer_id;

  if v_event = 'viewed' then
    perform app.tell_member(v_document, coalesce(v_document.owner_id, v_document.created_by), 'viewed', v_signer.name || ' is reading it');
  end if;

  perform app.tell_of_agreement(v_document, v_event, case when v_signer.id is not null then jsonb_build_object(
    'id', v_signer.id, 'name', v_signer.name, 'email', v_signer.email, 'status', v_signer.status) end);

  perform public.schedule_work('inkseal-integration', jsonb_build_object(
    'integration_id', i.id, 'lane', i.id, 'document_id', v_document.id, 'event', v_event, 'signer', v_signer.name))
  from public.inkseal_integrations i where i.workspace_id = v_document.workspace_id and i.is_connected
    and v_event in ('sent', 'signed', 'completed', 'declined', 'expired');

  for v_result in
    update public.inkseal_workflow_step_results s set status = 'completed', output = 'It happened: ' || v_event
    from public.inkseal_workflow_runs r
    where r.id = s.run_id and r.document_id = v_document.id and r.status = 'running'
      and s.status = 'pending' and s.waits_for = v_event returning s.*
  loop perform app.wake_paused_run(v_result.run_id); end loop;

  insert into public.inkseal_workflow_runs (workspace_id, workflow_id, document_id, event, created_by)
  select w.workspace_id, w.id, v_document.id, v_event, null from public.inkseal_workflows w
  where w.workspace_id = v_document.workspace_id and w.is_active and w.trigger_event = v_event
    and not exists (select from public.inkseal_workflow_agreements a where a.document_id = v_document.id and a.workflow_id = w.id)
    -- What a workflow does to an agreement at this moment is no event for itself.
    and not exists (
      select from public.inkseal_workflow_runs r join public.inkseal_workflow_step_results s on s.id = r.result_id
      where r.document_id = v_document.id and r.workflow_id = w.id and r.status = 'running' and s.status = 'running'
        and r.due_at <= now()
        and (s.step_type, v_event) in (('send', 'sent'), ('update_status', 'voided')));
  return null;
end $$;

create or replace function app.write_envelope(p_document jsonb, p_signers jsonb, p_event jsonb default '{}')
returns jsonb language plpgsql set search_path = '' as $$
declare
  v_document public.inkseal_documents := jsonb_populate_record(null::public.inkseal_documents, p_document);
  v_signer jsonb;
  v_position bigint;
  v_added public.inkseal_signers;
  v_signers jsonb := '[]';
begin
  if jsonb_array_length(p_signers) = 0 then
    raise exception 'Add at least one signer' using errcode = '22023';
  end if;
  if coalesce(v_document.status, 'draft') not in ('draft', 'sent', 'pending') then
    raise exception 'An agreement begins as a draft.' using errcode = '42501';
  end if;
  insert into public.inkseal_documents (
    workspace_id, title, description, status, document_type, priority, file_url, file_name, file_size,
    page_count, template_id, folder_id, bulk_job_id, expires_at, scheduled_send_at, message, signing_order,
    tags, custom_fields, is_personal)
  values (
    v_document.workspace_id, v_document.title, v_document.description, coalesce(v_document.status, 'draft'),
    coalesce(v_document.document_type, 'contract'), coalesce(v_document.priority, 'medium'),
    v_document.file_url, v_document.file_name, v_document.file_size, v_document.page_count,
    v_document.template_id, v_document.folder_id, v_document.bulk_job_id, v_document.expires_at,
    v_document.scheduled_send_at, v_document.message, coalesce(v_document.signing_order, 'parallel'),
    coalesce(v_document.tags, '{}'), v_document.custom_fields, coalesce(v_document.is_personal, false))
  returning * into v_document;

  for v_signer, v_position in select value, ordinality - 1 from jsonb_array_elements(p_signers) with ordinality loop
    insert into public.inkseal_signers (document_id, name, email, role, auth_method, order_position)
    values (v_document.id, trim(v_signer ->> 'name'), lower(trim(coalesce(v_signer ->> 'email', ''))),
      coalesce(v_signer ->> 'role', 'signer'), coalesce(v_signer ->> 'auth_method', 'email'),
      coalesce((v_signer ->> 'order_position')::integer, v_position))
    returning * into v_added;
    insert into public.inkseal_fields (document_id, signer_id, field_type, page_number, x, y, width, height,
      required, label, placeholder, default_value, is_open, options, font_size, font_family)
    select v_document.id, v_added.id, f.field_type, coalesce(f.page_number, 1), coalesce(f.x, 100),
      coalesce(f.y, 100), coalesce(f.width, 200), coalesce(f.height, 40), coalesce(f.required, true), f.label,
      f.placeholder, f.default_value, coalesce(f.is_open, false), coalesce(f.options, '{}'), coalesce(f.font_size, 12), f.font_family
    from jsonb_to_recordset(app.list(v_signer -> 'fields')) as f (
      field_type text, page_number integer, x numeric, y numeric, width numeric, height numeric, required boolean,
      label text, placeholder text, default_value text, is_open boolean, options text[], font_size numeric, font_family text);
    v_signers := v_signers || jsonb_build_object(
      'id', v_added.id, 'email', v_added.email, 'signing_token', v_added.signing_token);
  end loop;

  -- One that other apps make is sent at once, and its history begins with that.
  if v_document.status <> 'draft' then perform app.tell_of_agreement(v_document, 'created'); end if;
  insert into public.inkseal_audit_trail (document_id, action, metadata)
  values (v_document.id, case v_document.status when 'draft' then 'created' else 'sent' end, p_event);
  return jsonb_build_object('id', v_document.id, 'signers', v_signers);
end $$;

select app.offer('app.write_envelope(jsonb,jsonb,jsonb)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
