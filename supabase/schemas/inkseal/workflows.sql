create or replace function app.begin_run() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_workflow public.inkseal_workflows;
begin
  update public.inkseal_workflows set runs_count = runs_count + 1, last_run_at = now()
  where id = new.workflow_id and workspace_id = new.workspace_id and is_active returning * into v_workflow;
  -- What an event sets off must never hold up the event itself, such as a signature.
  if v_workflow.id is null and new.event is not null then
    return null;
  elsif v_workflow.id is null then
    raise exception 'This workflow is switched off.' using errcode = 'PT409';
  elsif not exists (
    select from public.inkseal_documents where id = new.document_id and workspace_id = new.workspace_id
  ) then
    raise exception 'Choose an agreement to run it for.' using errcode = 'PT422';
  end if;
  new.status := 'running';
  new.steps := v_workflow.steps;
  new.position := 0;
  new.started_at := now();
  new.duration_ms := null;
  perform public.schedule_work('inkseal-workflow',
    jsonb_build_object('run_id', new.id, 'document_id', new.document_id), now(), new.id::text);
  return new;
end $$;

create or replace function app.wake_run(p_result public.inkseal_workflow_step_results) returns void
language sql set search_path = '' as $$
  select public.schedule_work('inkseal-workflow', jsonb_build_object('run_id', r.id, 'document_id', r.document_id),
    now(), p_result.id::text)
  from public.inkseal_workflow_runs r where r.id = p_result.run_id
$$;

-- Decides what a workflow waits for: the person who was asked does, or whoever stands in for them, in their
-- own name.
create or replace function public.inkseal_decide_step(p_id uuid, p_is_approved boolean, p_note text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v_result public.inkseal_workflow_step_results;
begin
  update public.inkseal_workflow_step_results r set
    status = case when p_is_approved then 'completed' else 'failed' end,
    decided_by = auth.uid(),
    output = case when p_is_approved then 'Approved by ' else 'Refused by ' end
      || coalesce((select coalesce(display_name, email) from public.profiles where user_id = auth.uid()), 'someone')
      || coalesce(': ' || nullif(trim(left(p_note, 500)), ''), '')
  where id = p_id and status = 'pending' and waits_for = 'approval'
    and workspace_id = any (app.my_agreement_workspaces())
    and (approver_id = auth.uid() or app.stands_in(approver_id, (select document_id from public.inkseal_workflow_runs where id = r.run_id)))
  returning * into v_result;
  if v_result.id is null then
    raise exception 'This is not yours to decide, or it is decided already.' using errcode = '42501';
  end if;
  perform app.wake_run(v_result);
end $$;
select app.offer('public.inkseal_decide_step(uuid,boolean,text)', 'authenticated');
