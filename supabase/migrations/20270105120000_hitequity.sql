-- A workflow does to an agreement what whoever answers for it may do.
alter table public.inkseal_workflows add column written_by uuid references auth.users on delete set null;
update public.inkseal_workflows set written_by = created_by;
select app.stamp('public.inkseal_workflows');
alter table public.inkseal_workflow_runs add column answered_by uuid references auth.users on delete set null;
update public.inkseal_workflow_runs r set answered_by = coalesce(r.created_by, w.written_by)
from public.inkseal_workflows w where w.id = r.workflow_id and r.status = 'running';
-- Events start runs by themselves.
revoke insert on public.inkseal_workflow_runs from authenticated;
grant insert (workspace_id, workflow_id, document_id, status, created_by) on public.inkseal_workflow_runs to authenticated;

-- Whoever names an agreement here has it sent: only the sending itself writes them.
select app.only_read('public.inkseal_bulk_jobs');
select app.only_read('public.inkseal_bulk_recipients');
-- A version is what it was when it was kept.
revoke update on public.inkseal_document_versions from authenticated;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.keep_words() returns trigger language plpgsql set search_path = '' as $$
begin
  if old.author_id is distinct from auth.uid() and not exists (
    select from public.inkseal_documents where id = old.document_id and workspace_id = any (app.my_workspaces('admin'))
  ) then
    raise exception 'Only its author or an admin can delete this.' using errcode = '42501';
  end if;
  return old;
end $$;

create or replace function app.is_on_its_way(p_document public.inkseal_documents) returns boolean
language sql immutable set search_path = '' as $$
  select p_document.status <> 'draft' or p_document.scheduled_send_at is not null
$$;

create or replace function app.guard_sent() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_document public.inkseal_documents;
begin
  for v_document in
    select * from public.inkseal_documents d where id in (new.document_id, old.document_id) and app.is_on_its_way(d)
  loop
    if not app.is_own_agreement(v_document) then perform app.refuse_colleague(v_document); end if;
  end loop;
  return coalesce(new, old);
end $$;

create or replace function app.guard_agreement() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_is_signed boolean;
  v_is_admin boolean;
  -- Anyone who edits may file it, and an admin withdraw it or give it to someone else when a colleague is gone.
  v_open text[] := '{folder_id,tags,priority,updated_at}';
begin
  if tg_op = 'INSERT' then
    if new.owner_id <> auth.uid() then
      raise exception 'An agreement begins in the name of whoever makes it.' using errcode = '42501';
    end if;
    if new.status not in ('draft', 'sent', 'pending')
      or num_nonnulls(new.signed_file_url, new.completed_at, new.voided_at, new.sent_at) > 0 then
      raise exception 'An agreement begins as a draft.' using errcode = '42501';
    end if;
    return new;
  end if;
  v_is_signed := exists (
    select from public.inkseal_signers where document_id = old.id and status in ('signed', 'completed'));
  v_is_admin := old.workspace_id = any (app.my_workspaces('admin'));
  if tg_op = 'DELETE' then
    if app.is_held(old) then
      raise exception '“%” is under a legal hold and can’t be deleted.', old.title using errcode = '42501';
    elsif v_is_signed and not v_is_admin then
      raise exception 'Someone has signed this agreement. Only an admin can delete it.' using errcode = '42501';
    elsif app.is_on_its_way(old) and not v_is_admin and not app.is_own_agreement(old) then
      perform app.refuse_colleague(old);
    end if;
    return old;
  end if;
  if (app.is_on_its_way(old) or app.is_on_its_way(new)) and not app.is_own_agreement(old) then
    if v_is_admin and new.status in (old.status, 'voided') then
      v_open := v_open || '{owner_id,status,voided_at}';
    end if;
    if to_jsonb(new) - v_open is distinct from to_jsonb(old) - v_open then perform app.refuse_colleague(old); end if;
  end if;
  if new.status = 'voided' and old.status <> 'voided' then new.voided_at := now(); end if;
  if (new.signed_file_url, new.completed_at, new.sent_at, new.workspace_id)
      is distinct from (old.signed_file_url, old.completed_at, old.sent_at, old.workspace_id)
    or new.voided_at is distinct from old.voided_at and new.status is not distinct from old.status
    or new.status <> old.status and not (
      old.status in ('draft', 'sent', 'pending') and new.status in ('sent', 'pending', 'voided')
      or old.status in ('in_progress', 'expired') and new.status = 'voided') then
    raise exception 'Only signing changes how far an agreement is signed.' using errcode = '42501';
  end if;
  if old.status <> 'draft' and (new.file_url, new.file_name, new.page_count)
      is distinct from (old.file_url, old.file_name, old.page_count) then
    raise exception 'This agreement was sent: its file stays as the signers saw it.' using errcode = '42501';
  end if;
  -- More time opens an expired agreement again.
  if old.status = 'expired' and new.status = 'expired' and new.expires_at is distinct from old.expires_at
    and coalesce(new.expires_at > now(), true) then
    new.status := case when v_is_signed then 'in_progress' else 'pending' end;
  end if;
  if v_is_signed and (new.title, new.signing_order) is distinct from (old.title, old.signing_order) then
    raise exception 'Someone has signed this agreement: it stays as it is.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function app.guard_signer() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_document public.inkseal_documents;
begin
  select * into v_document from public.inkseal_documents where id = coalesce(new.document_id, old.document_id);
  if v_document.status in ('completed', 'declined', 'voided') then
    raise exception 'This agreement is closed: its signers stay.' using errcode = '42501';
  end if;
  if tg_op = 'DELETE' then return old; end if;
  if tg_op = 'INSERT' then
    new.signing_token := replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', '');
    if new.status <> 'pending' or num_nonnulls(new.signed_at, new.consented_at, new.viewed_at, new.notified_at, new.asked_at,
      new.declined_at, new.stands_in_for) > 0 then
      raise exception 'Only signing makes someone a signer who has signed.' using errcode = '42501';
    end if;
  elsif (new.status, new.signed_at, new.signing_token, new.document_id, new.consented_at, new.viewed_at,
      new.notified_at, new.asked_at, new.declined_at, new.decline_reason, new.stands_in_for)
      is distinct from (old.status, old.signed_at, old.signing_token, old.document_id, old.consented_at, old.viewed_at,
      old.notified_at, old.asked_at, old.declined_at, old.decline_reason, old.stands_in_for)
    or old.signed_at is not null and (new.name, new.email, new.role, new.order_position, new.auth_method)
      is distinct from (old.name, old.email, old.role, old.order_position, old.auth_method) then
    raise exception 'Only signing changes what a signer has signed.' using errcode = '42501';
  end if;
  return new;
end $$;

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

create or replace function public.link_scrivana_agreement(p_document_id uuid, p_agreement_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not exists (
    select from public.scrivana_documents d join public.inkseal_documents a using (workspace_id)
    where d.id = p_document_id and a.id = p_agreement_id and d.workspace_id = any (app.my_agreement_workspaces())
      -- Signatures under something else are none under this document.
      and app.is_own_agreement(a) and not exists (
        select from public.inkseal_signers where document_id = a.id and status in ('signed', 'completed'))
  ) then
    raise exception 'You can''t send this document, or it no longer exists.' using errcode = '42501';
  end if;
  update public.scrivana_documents set agreement_id = p_agreement_id where id = p_document_id;
  -- What was signed in an earlier agreement stays on record.
  delete from public.scrivana_signatures s where s.document_id = p_document_id and (s.status = 'pending'
    or s.agreement_signer_id in (select id from public.inkseal_signers where document_id = p_agreement_id));
  insert into public.scrivana_signatures (document_id, signer_id, signer_email, signer_name, position, status, agreement_signer_id)
  select p_document_id, auth.uid(), email, name, order_position, status, id
  from public.inkseal_signers where document_id = p_agreement_id and role <> 'cc';
end $$;

select app.offer('public.link_scrivana_agreement(uuid,uuid)', 'authenticated');

create or replace function app.is_signed_consent(p_consent public.sharewick_board_consents) returns boolean
language sql immutable set search_path = '' as $$
  select exists (select from jsonb_array_elements(p_consent.signers) where value ->> 'signed_at' is not null)
$$;

create or replace function app.keep_signed_consent() returns trigger language plpgsql set search_path = '' as $$
begin
  if app.is_signed_consent(old) and not old.company_id = any (app.my_managed_companies()) then
    raise exception 'Directors have signed this. Only workspace admins can delete it.' using errcode = '42501';
  end if;
  return old;
end $$;

create or replace function app.settle_consent() returns trigger language plpgsql set search_path = '' as $$
declare
  v_signed constant int := (select count(*) from jsonb_array_elements(new.signers) where value ->> 'signed_at' is not null);
  v_missing constant int := new.required_signers - v_signed;
  v_is_admin constant boolean := new.company_id = any (app.my_managed_companies());
begin
  -- A backup brings back what was on record. What only admins can record, only they bring back.
  if current_setting('app.restoring', true) = 'on' and v_is_admin then return new; end if;
  if tg_op = 'UPDATE' then
    if (new.title, new.description, new.body_markdown, new.subject_type, new.subject_id, coalesce(old.effective_date, new.effective_date))
      is distinct from (old.title, old.description, old.body_markdown, old.subject_type, old.subject_id, new.effective_date)
    then
      if app.is_signed_consent(old) then
        raise exception 'Somebody has signed this text. Write a new consent instead.' using errcode = '23514';
      elsif new.signers @? '$[*].signer_id' then
        -- The directors have the earlier text before them: signing that says nothing about this one.
        new.signers := (select jsonb_agg(value - 'signer_id' order by n) from jsonb_array_elements(new.signers) with ordinality s (value, n));
        if new.status = 'circulated' then new.status := 'draft'; end if;
      end if;
    end if;
    if new.required_signers < old.required_signers and auth.uid() is not null and not v_is_admin
      and (old.status <> 'draft' or app.is_signed_consent(old))
    then
      raise exception 'The directors were asked already. Only workspace admins can do with fewer signatures.' using errcode = '42501';
    end if;
  end if;
  if new.status = 'circulated' and new.required_signers > 0 and v_missing <= 0 then
    new.status := 'approved';
    new.approved_at := now();
  elsif new.status = 'approved' and v_missing > 0
    and (tg_op = 'INSERT' or old.status <> 'approved' or new.signers <> old.signers)
  then
    raise exception '% more % needed before this is approved.', v_missing,
      case v_missing when 1 then 'signature is' else 'signatures are' end using errcode = '23514';
  end if;
  return new;
end $$;

create or replace function app.note_consent_signature() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.sharewick_board_consents c set signers = (
    select jsonb_agg(case when value ->> 'signer_id' = new.id::text
        and lower(trim(value ->> 'email')) = lower(trim(coalesce(new.stands_in_for ->> 'email', new.email)))
      then value || jsonb_build_object('signed_at', coalesce(new.signed_at, now())) else value end order by n)
    from jsonb_array_elements(c.signers) with ordinality s (value, n))
  where c.signers @> jsonb_build_array(jsonb_build_object('signer_id', new.id));
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger note_workflow_writer before insert or update on public.inkseal_workflows
  for each row execute function app.note_workflow_writer();
create trigger keep_words before delete on public.inkseal_comments
  for each row when (current_user = 'authenticated') execute function app.keep_words();
create trigger keep_signed before delete on public.sharewick_board_consents
  for each row when (current_user = 'authenticated') execute function app.keep_signed_consent();
-- Who was asked to approve a text is for whoever asked them, or an admin, to say.
create policy own_question on public.scrivana_approvals as restrictive for delete to authenticated
  using (requested_by = (select auth.uid()) or document_id in (
    select id from public.scrivana_documents where workspace_id = any ((select app.my_workspaces('admin'))::uuid[])));
