-- Who answers for what a workflow does by itself: whoever last said what that is, and when.
create or replace function app.note_workflow_writer() returns trigger language plpgsql set search_path = '' as $$
begin
  new.written_by := case
    when tg_op = 'UPDATE' and (new.steps, new.trigger_event) is not distinct from (old.steps, old.trigger_event)
    then old.written_by else auth.uid() end;
  return new;
end $$;

create or replace function app.begin_run() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_workflow public.inkseal_workflows;
begin
  update public.inkseal_workflows set runs_count = runs_count + 1, last_run_at = now()
  where id = new.workflow_id and workspace_id = new.workspace_id and is_active
    -- It could ask its writer for approval, or mail them a copy.
    and (new.event is null or app.is_open_to(written_by, new.document_id)) returning * into v_workflow;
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
  new.answered_by := case when new.event is null then auth.uid() else v_workflow.written_by end;
  new.steps := v_workflow.steps;
  new.step_id := null;
  new.result_id := null;
  new.tries := 0;
  new.due_at := now();
  new.started_at := now();
  new.duration_ms := null;
  perform public.schedule_work('inkseal-workflow',
    jsonb_build_object('run_id', new.id, 'document_id', new.document_id), now(), new.id::text);
  return new;
end $$;

-- A run that may go on now, and what ended its pause: "happened", "refused" or "time".
create or replace function public.inkseal_due_run(p_run_id uuid) returns table (woken text)
language sql stable security definer set search_path = '' as $$
  select case when s.status = 'pending' then 'time' when s.waits_for is null then null
    when s.status = 'completed' then 'happened' when s.status = 'failed' then 'refused' end
  from public.inkseal_workflow_runs r left join public.inkseal_workflow_step_results s on s.id = r.result_id
  where r.id = p_run_id and r.status = 'running' and r.due_at <= now()
$$;
select app.offer('public.inkseal_due_run(uuid)', 'service_role');

-- Notes that a run's step is being done. One that is done again, after a failure or a pause, keeps its line.
create or replace function public.inkseal_begin_step(p_run_id uuid, p_type text, p_label text) returns void
language plpgsql security definer set search_path = '' as $$
declare v_run public.inkseal_workflow_runs;
begin
  select * into v_run from public.inkseal_workflow_runs where id = p_run_id and status = 'running' for update;
  if v_run.id is null or v_run.result_id is not null then return; end if;
  with begun as (
    insert into public.inkseal_workflow_step_results (workspace_id, run_id, position, step_type, step_label, status)
    select v_run.workspace_id, p_run_id, count(*), p_type, p_label, 'running'
    from public.inkseal_workflow_step_results where run_id = p_run_id
    returning id)
  update public.inkseal_workflow_runs set result_id = begun.id from begun where inkseal_workflow_runs.id = p_run_id;
end $$;
select app.offer('public.inkseal_begin_step(uuid,text,text)', 'service_role');

-- Writes down what a step came to and where the run stands now, wakes it when it is due, and tells people when it
-- has failed. A run that somebody stopped meanwhile, or that has gone on already, stays as it is.
create or replace function public.inkseal_settle_step(p_run_id uuid, p_stood_at text, p_move jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_run public.inkseal_workflow_runs;
  v_result public.inkseal_workflow_step_results;
  v_state text := p_move ->> 'state';
  v_goes_on boolean := v_state in ('completed', 'failed');
begin
  select * into v_run from public.inkseal_workflow_runs
  where id = p_run_id and status = 'running' and coalesce(step_id, '') = p_stood_at for update;
  if v_run.id is null then return; end if;

  update public.inkseal_workflow_step_results set
    status = case v_state when 'paused' then 'pending' when 'retrying' then 'running' else v_state end,
    output = coalesce(p_move ->> 'output', case when v_state = 'retrying' then 'Is tried again by itself' end,
      case when output <> 'Is tried again by itself' then output end),
    error = nullif(p_move ->> 'failure', ''),
    branch_taken = p_move ->> 'branch',
    waits_for = coalesce(p_move ->> 'waits_for', waits_for),
    approver_id = coalesce((p_move ->> 'approver_id')::uuid, approver_id),
    question = coalesce(p_move ->> 'question', question),
    duration_ms = least(extract(epoch from clock_timestamp() - created_at) * 1000, 2147483647)
  where id = v_run.result_id returning * into v_result;
  insert into public.inkseal_workflow_step_results (workspace_id, run_id, position, step_type, step_label, status)
  select v_run.workspace_id, p_run_id, v_result.position + n, s ->> 'type', s ->> 'label', 'skipped'
  from jsonb_array_elements(p_move -> 'passed') with ordinality p (s, n);

  update public.inkseal_workflow_runs set
    steps = coalesce(p_move -> 'steps', steps),
    step_id = coalesce(p_move ->> 'next', step_id),
    result_id = case when not v_goes_on then result_id end,
    tries = case when v_state = 'retrying' then tries + 1 else 0 end,
    due_at = case when v_goes_on then now() else (p_move ->> 'due_at')::timestamptz end,
    status = coalesce(p_move ->> 'end', 'running'),
    duration_ms = case when p_move ? 'end' then extract(epoch from now() - started_at) * 1000 end
  where id = p_run_id returning * into v_run;

  if v_run.status = 'failed' then
    perform app.tell_of_run(v_run, coalesce(v_result.step_label || ': ', '')
      || coalesce(nullif(p_move ->> 'failure', ''), v_result.output, 'It did not work.'));
  elsif v_run.status = 'running' and v_run.due_at > now() then
    perform app.wake_run(v_run);
  end if;
end $$;
select app.offer('public.inkseal_settle_step(uuid,text,jsonb)', 'service_role');

-- Tells the agreement's owner and whoever made the workflow that a run has ended before its time.
create or replace function app.tell_of_run(p_run public.inkseal_workflow_runs, p_reason text) returns void
language sql set search_path = '' as $$
  select app.tell_signing_people(p_run.workspace_id, array[coalesce(d.owner_id, d.created_by), w.created_by],
    'failed', format('The workflow “%s” has stopped', w.name), p_reason, d.id)
  from public.inkseal_workflows w left join public.inkseal_documents d on d.id = p_run.document_id
  where w.id = p_run.workflow_id
$$;

-- Calls for a run at the time that is written in it.
create or replace function app.wake_run(p_run public.inkseal_workflow_runs) returns void
language sql set search_path = '' as $$
  select public.schedule_work('inkseal-workflow',
    jsonb_build_object('run_id', p_run.id, 'document_id', p_run.document_id),
    p_run.due_at, format('%s %s %s', p_run.id, p_run.step_id, p_run.due_at))
$$;

-- What a run waited for has happened, or was decided.
create or replace function app.wake_paused_run(p_run_id uuid) returns void
language plpgsql set search_path = '' as $$
declare v_run public.inkseal_workflow_runs;
begin
  update public.inkseal_workflow_runs set due_at = now() where id = p_run_id and status = 'running' returning * into v_run;
  if v_run.id is not null then perform app.wake_run(v_run); end if;
end $$;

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
  perform app.wake_paused_run(v_result.run_id);
end $$;
select app.offer('public.inkseal_decide_step(uuid,boolean,text)', 'authenticated');

-- Whoever leaves, or may only read from now on, decides no more. What waited for them stops, and its people hear why.
create or replace function app.end_asked_steps() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_run_id uuid;
begin
  if tg_op = 'UPDATE' and app.role_rank(new.role) >= 2 or not exists (select from public.workspaces where id = old.workspace_id) then return null; end if;
  for v_run_id in
    update public.inkseal_workflow_step_results set status = 'failed', output = app.person_label(old.user_id) || ' left before deciding'
    where workspace_id = old.workspace_id and approver_id = old.user_id and status = 'pending' and waits_for = 'approval' returning run_id
  loop
    perform app.wake_paused_run(v_run_id);
  end loop;
  return null;
end $$;

-- What waits for the caller's decision.
create or replace function public.inkseal_my_approvals(p_workspace_id uuid) returns table (
  id uuid, step_label text, document_id uuid, document_title text, workflow_name text, asked_at timestamptz, stands_in_for text,
  question text
) language sql stable security definer set search_path = '' as $$
  select s.id, s.step_label, d.id, d.title, w.name, s.created_at,
    case when s.approver_id <> auth.uid() then (select coalesce(display_name, email) from public.profiles where user_id = s.approver_id) end,
    s.question
  from public.inkseal_workflow_step_results s
  join public.inkseal_workflow_runs r on r.id = s.run_id and r.status = 'running'
  join public.inkseal_workflows w on w.id = r.workflow_id
  join public.inkseal_documents d on d.id = r.document_id
  where s.workspace_id = p_workspace_id and p_workspace_id = any (app.my_agreement_workspaces())
    and s.status = 'pending' and s.waits_for = 'approval'
    and (s.approver_id = auth.uid() or app.stands_in(s.approver_id, d.id))
  order by s.created_at
$$;
select app.offer('public.inkseal_my_approvals(uuid)', 'authenticated');
