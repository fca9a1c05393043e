-- Documents made of templates. Those about somebody's work tell what they earn, and are as closed as contracts about it.

-- What filling in a template takes: its text and the fields that were added to those that the product knows.
create or replace function app.patternly_facts(p_template public.patternly_templates) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('id', p_template.id, 'workspace_id', p_template.workspace_id, 'version', p_template.version, 'title', p_template.title,
    'language', p_template.primary_language, 'jurisdictions', to_jsonb(p_template.jurisdiction_codes), 'body', p_template.body_tiptap,
    'formats', to_jsonb(p_template.output_formats), 'is_personal', p_template.is_personal,
    'signers', case when p_template.signature_required then to_jsonb(p_template.signature_party_keys) end, 'variables', app.patternly_own_variables(p_template))
$$;

-- The same for whoever makes documents in a workspace, of its own templates or of standard ones.
create or replace function public.patternly_template_to_fill(p_template_id uuid, p_workspace_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare v constant public.patternly_templates := (
  select t from public.patternly_templates t where id = p_template_id and (workspace_id = p_workspace_id or is_standard));
begin
  if v.id is null or not app.may_send(p_workspace_id, v.is_personal) then
    raise exception 'You can’t make documents of this template here.' using errcode = '42501';
  end if;
  return app.patternly_facts(v);
end $$;
select app.offer('public.patternly_template_to_fill(uuid,uuid)', 'authenticated');

-- Begins a document for each row: [{"row": 2, "row_data": {}, "context_values": {}, "document_title": ""}]. Due work makes them. Rows are
-- counted as their file does, so that whoever reads of one that failed finds it there.
create or replace function public.start_patternly_run(p_template_id uuid, p_workspace_id uuid, p_run jsonb, p_rows jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_template public.patternly_templates;
  v_run public.patternly_bulk_runs;
  v_rows constant int := jsonb_array_length(app.list(p_rows));
begin
  select * into v_template from public.patternly_templates where id = p_template_id and (workspace_id = p_workspace_id or is_standard);
  if v_template.id is null or not app.may_send(p_workspace_id, v_template.is_personal) then
    raise exception 'You can’t make documents of this template here.' using errcode = '42501';
  elsif v_rows = 0 then raise exception 'There are no rows to make documents of.' using errcode = 'PT422';
  elsif v_rows > 5000 then raise exception 'At most 5,000 documents can be made at once. Split the list.' using errcode = 'PT413'; end if;
  insert into public.patternly_bulk_runs (workspace_id, template_id, template_version, template_title, source_filename, output_format, language,
    jurisdiction_codes, column_mapping, body_tiptap, variables, notation, is_personal, total_rows, created_by)
  values (p_workspace_id, v_template.id, v_template.version, v_template.title, p_run ->> 'source_filename', p_run ->> 'output_format',
    v_template.primary_language, v_template.jurisdiction_codes, coalesce(p_run -> 'column_mapping', '{}'), v_template.body_tiptap,
    app.patternly_own_variables(v_template), coalesce(p_run -> 'notation', '{}'), v_template.is_personal, v_rows, auth.uid())
  returning * into v_run;
  insert into public.patternly_bulk_run_items (bulk_run_id, row_index, row_data, context_values, document_title)
  select v_run.id, coalesce(app.whole(r ->> 'row'), n), coalesce(r -> 'row_data', '{}'), coalesce(r -> 'context_values', '{}'),
    left(coalesce(nullif(trim(r ->> 'document_title'), ''), v_template.title), 500)
  from jsonb_array_elements(p_rows) with ordinality e (r, n);
  perform public.schedule_work('patternly-run', jsonb_build_object('run_id', v_run.id, 'lane', v_run.id));
  return v_run.id;
end $$;
select app.offer('public.start_patternly_run(uuid,uuid,jsonb,jsonb)', 'authenticated');

-- Stores what became of rows: [{"id": "", "error": ""}] or [{"id": "", "body": {}, "text": ""}]. A row's document, its outcome and the
-- count are one step, so that a run that was broken off goes on with the next row. Gives how many are left.
create or replace function public.keep_patternly_rows(p_run_id uuid, p_rows jsonb) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_run public.patternly_bulk_runs;
  v_done int;
  v_failed int;
begin
  select * into v_run from public.patternly_bulk_runs where id = p_run_id for update;
  if v_run.status is distinct from 'running' then return 0; end if;
  with results as materialized (
    select i.*, gen_random_uuid() as document_id, r ->> 'error' as error, r -> 'body' as body, r ->> 'text' as body_text
    from jsonb_array_elements(p_rows) r
    join public.patternly_bulk_run_items i on i.id = (r ->> 'id')::uuid and i.bulk_run_id = v_run.id and i.status = 'waiting'
  ), made as (
    insert into public.patternly_generated_documents (id, workspace_id, template_id, template_version, template_title, title, language,
      jurisdiction_codes, body_tiptap, body_text, context_values, output_format, is_personal, bulk_run_id, created_by, created_at)
    select document_id, v_run.workspace_id, v_run.template_id, v_run.template_version, v_run.template_title, document_title, v_run.language,
      v_run.jurisdiction_codes, body, coalesce(body_text, ''), context_values, v_run.output_format, v_run.is_personal, v_run.id, v_run.created_by,
      -- Newest first, they stand in the order of the list.
      v_run.created_at - row_index * interval '1 microsecond'
    from results where error is null
    returning id
  ), told as (
    update public.patternly_bulk_run_items i set status = case when error is null then 'succeeded' else 'failed' end,
      error_message = left(error, 2000), generated_document_id = (select id from made where id = r.document_id)
    from results r where i.id = r.id returning i.status
  )
  select count(*) filter (where status = 'succeeded'), count(*) filter (where status = 'failed') into v_done, v_failed from told;
  update public.patternly_bulk_runs set succeeded_rows = succeeded_rows + v_done, failed_rows = failed_rows + v_failed
  where id = v_run.id returning * into v_run;
  if v_run.succeeded_rows + v_run.failed_rows < v_run.total_rows then return v_run.total_rows - v_run.succeeded_rows - v_run.failed_rows; end if;
  update public.patternly_bulk_runs set status = case when succeeded_rows = 0 then 'failed' else 'completed' end, finished_at = now()
  where id = v_run.id returning * into v_run;
  perform app.happened(v_run, v_run.status, array[v_run.created_by], jsonb_build_object(
    'notice', case when v_run.failed_rows = 0 then 'Your documents are ready' else 'Some documents could not be made' end,
    'message', format('%s: %s made, %s failed', v_run.template_title, v_run.succeeded_rows, v_run.failed_rows),
    'severity', case when v_run.failed_rows = 0 then 'info' else 'warning' end, 'by', 'Templates'));
  return 0;
end $$;
select app.offer('public.keep_patternly_rows(uuid,jsonb)', 'service_role');

-- Ends a run that was given up. What was made until then stays, and the rest says why it wasn't.
create or replace function app.patternly_end_run(p_run_id uuid, p_reason text) returns void language sql security definer set search_path = '' as $$
  select public.keep_patternly_rows(p_run_id, jsonb_agg(jsonb_build_object('id', id, 'error', coalesce(p_reason, 'It was stopped.'))))
  from public.patternly_bulk_run_items where bulk_run_id = p_run_id and status = 'waiting' having count(*) > 0
$$;

-- Whoever began it, or an admin, ends a run. What was made until then stays.
create or replace function public.cancel_patternly_run(p_run_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  update public.patternly_bulk_runs set status = 'cancelled', finished_at = now()
  where id = p_run_id and status = 'running' and workspace_id = any (app.my_workspaces('editor'))
    and (created_by = auth.uid() or workspace_id = any (app.my_workspaces('admin')));
  if not found then raise exception 'Only whoever began it can end it, and only while it runs.' using errcode = '42501'; end if;
end $$;
select app.offer('public.cancel_patternly_run(uuid)', 'authenticated');
