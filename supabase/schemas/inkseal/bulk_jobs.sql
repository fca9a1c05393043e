-- `p_job` has "workspace_id", "template_id", "template_name" and "message"; each recipient a "name", an
-- "email", "custom_fields", and an agreement's "document" and "signers". Answers the job's id.
create or replace function public.inkseal_start_bulk(p_job jsonb, p_recipients jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_workspace_id uuid := (p_job ->> 'workspace_id')::uuid;
  v_job_id uuid;
  v_recipient jsonb;
  v_position bigint;
  v_document_id uuid;
  v_error text;
begin
  if not coalesce(v_workspace_id = any (app.my_agreement_workspaces()), false) then
    raise exception 'You can''t send agreements in this workspace.' using errcode = '42501';
  end if;
  if jsonb_array_length(p_recipients) not between 1 and 500 then
    raise exception 'Send to between 1 and 500 people at a time.' using errcode = '22023';
  end if;
  perform app.require_few_fields((select jsonb_agg(s) from jsonb_array_elements(p_recipients) r, jsonb_array_elements(app.list(r -> 'signers')) s), 20000);
  insert into public.inkseal_bulk_jobs (workspace_id, template_id, template_name, message, total_recipients)
  values (v_workspace_id, (p_job ->> 'template_id')::uuid, coalesce(p_job ->> 'template_name', ''),
    nullif(trim(p_job ->> 'message'), ''), jsonb_array_length(p_recipients))
  returning id into v_job_id;

  for v_recipient, v_position in select value, ordinality - 1 from jsonb_array_elements(p_recipients) with ordinality loop
    v_document_id := null;
    v_error := null;
    -- One that can't be made doesn't keep the others waiting.
    begin
      v_document_id := app.write_envelope(
        (v_recipient -> 'document') || jsonb_build_object(
          'workspace_id', v_workspace_id, 'bulk_job_id', v_job_id, 'status', 'draft'),
        v_recipient -> 'signers', jsonb_build_object('bulk_job_id', v_job_id, 'user_id', auth.uid())) ->> 'id';
    exception when others then
      v_error := sqlerrm;
    end;
    insert into public.inkseal_bulk_recipients (
      workspace_id, job_id, position, name, email, custom_fields, status, error, document_id)
    values (v_workspace_id, v_job_id, v_position, v_recipient ->> 'name', v_recipient ->> 'email',
      coalesce(v_recipient -> 'custom_fields', '{}'), case when v_error is null then 'pending' else 'failed' end,
      v_error, v_document_id);
  end loop;
  perform public.schedule_work('inkseal-bulk', jsonb_build_object('job_id', v_job_id), now(), v_job_id::text);
  return v_job_id;
end $$;
select app.offer('public.inkseal_start_bulk(jsonb,jsonb)', 'authenticated');

-- Counts how a job went so far, and ends it once nobody waits any more.
create or replace function public.inkseal_count_bulk(p_job_id uuid) returns void
language sql security definer set search_path = '' as $$
  update public.inkseal_bulk_jobs set
    sent_count = c.sent, completed_count = c.sent, failed_count = c.failed,
    status = case when c.waiting > 0 then 'sending' when c.sent = 0 then 'failed' else 'completed' end,
    completed_at = case when c.waiting = 0 then now() end
  from (
    select count(*) filter (where status = 'sent') as sent, count(*) filter (where status = 'failed') as failed,
      count(*) filter (where status = 'pending') as waiting
    from public.inkseal_bulk_recipients where job_id = p_job_id
  ) c
  where id = p_job_id
$$;
select app.offer('public.inkseal_count_bulk(uuid)', 'service_role');
