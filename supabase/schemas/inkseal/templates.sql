-- Counted here, since two agreements made at once would count as one on the page.
create or replace function app.count_template_use() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.inkseal_templates set usage_count = usage_count + 1 where id = new.template_id;
  return null;
end $$;

-- A new draft from a template, with the people of the agreement for whom the workflow runs. It is of whoever answers
-- for the workflow: in the name of that agreement's owner, their own workflows would send what a colleague wrote.
create or replace function public.inkseal_draft_from_template(p_run_id uuid, p_template_id uuid) returns text
language plpgsql security definer set search_path = '' as $$
declare
  v_run public.inkseal_workflow_runs;
  v_source public.inkseal_documents;
  v_template public.inkseal_templates;
  v_signers jsonb;
  v_id uuid;
begin
  select * into v_run from public.inkseal_workflow_runs where id = p_run_id;
  select * into v_source from public.inkseal_documents where id = v_run.document_id;
  select * into v_template from public.inkseal_templates where id = p_template_id and workspace_id = v_run.workspace_id;
  if v_template.id is null or v_source.id is null then
    raise exception 'The template no longer exists.' using errcode = 'PT404';
  end if;
  select jsonb_agg(jsonb_build_object('name', s.name, 'email', s.email, 'role', s.role, 'auth_method', 'email',
    'order_position', s.order_position, 'fields', (
      select coalesce(jsonb_agg(f || jsonb_build_object('field_type', coalesce(f ->> 'field_type', f ->> 'type'),
        'x', coalesce(f -> 'x', f -> 'position_x'), 'y', coalesce(f -> 'y', f -> 'position_y'))), '[]')
      from jsonb_array_elements(v_template.fields_config) f
      where coalesce((f ->> 'signer_index')::integer, 0) = s.n)) order by s.n)
  into v_signers
  from (select *, row_number() over (order by order_position, created_at) - 1 as n
    from public.inkseal_signers where document_id = v_source.id) s;
  v_id := app.write_envelope(jsonb_build_object(
    'workspace_id', v_run.workspace_id, 'title', v_template.name || ' — ' || v_source.title, 'template_id', v_template.id,
    'file_url', v_template.file_url, 'file_name', v_template.file_name, 'file_size', v_template.file_size,
    'page_count', v_template.page_count, 'signing_order', v_source.signing_order, 'is_personal', v_source.is_personal),
    coalesce(v_signers, '[]'), jsonb_build_object('workflow_run', v_run.id)) ->> 'id';
  update public.inkseal_documents set owner_id = v_run.answered_by, created_by = v_run.answered_by where id = v_id;
  insert into public.inkseal_workflow_agreements (document_id, workflow_id)
  select v_id, v_run.workflow_id union
  select v_id, workflow_id from public.inkseal_workflow_agreements where document_id = v_source.id;
  return v_template.name || ' — ' || v_source.title;
end $$;
select app.offer('public.inkseal_draft_from_template(uuid,uuid)', 'service_role');

-- A watermark that stays is part of the signed file, and could say anything.
create or replace function app.guard_watermark() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (
    select from public.inkseal_signers
    where document_id in (new.document_id, old.document_id) and status in ('signed', 'completed')
  ) then
    raise exception 'Someone has signed this agreement: its watermarks stay as they are.' using errcode = '42501';
  end if;
  return coalesce(new, old);
end $$;
