-- Long lists of contracts open at once, and files are signed as they were approved.

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.decide_approval(p_table text, p_id uuid, p_status text, p_revision int, p_comments text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v constant app.approval_kinds := app.approval_kind(p_table);
  v_record_id uuid;
  v_record jsonb;
  v_asked record;
  v_state text;
begin
  if p_status is null or p_status <> all ('{approved,rejected,changes_requested}') then
    raise exception 'Approve, reject or ask for changes.' using errcode = 'PT422';
  end if;
  execute format('select %I from public.%I where id = $1 and approver_id = $2', v.record_column, p_table) into v_record_id using p_id, auth.uid();
  -- Nobody changes the record between this look at it and the decision.
  v_record := app.approved_record(v, v_record_id);
  if v_record is null or not (v_record ->> 'workspace_id')::uuid = any (app.my_workspaces()) then
    raise exception 'Only those who were asked decide.' using errcode = '42501';
  end if;
  execute format('select * from public.%I where id = $1 for update', p_table) into v_asked using p_id;
  if v_asked.status = 'waiting' then
    raise exception 'Others decide first. You will hear when it is your turn.' using errcode = 'PT409', detail = 'waiting';
  elsif v_asked.status = any ('{lapsed,withdrawn}') then
    raise exception 'This no longer needs your decision: it has changed, was taken back, or somebody else has decided.' using errcode = 'PT409', detail = 'lapsed';
  elsif v_asked.status <> 'pending' then
    raise exception 'Approval has already been decided' using errcode = 'PT409', detail = 'decided';
  elsif p_revision is distinct from (v_record ->> 'revision')::int or v_asked.revision <> p_revision then
    raise exception 'This has changed since you opened it. Look at it once more, then decide.' using errcode = 'PT409', detail = 'changed';
  elsif app.may_approve(v_record, array[auth.uid()], v_asked.requested_by) = '{}' then
    raise exception 'Nobody decides about what they wrote or asked for. Pass it on to a colleague.' using errcode = '42501', detail = 'own';
  end if;

  execute format('update public.%I set status = $2, comments = coalesce(nullif(trim($3), ''''), comments), decided_at = now() where id = $1', p_table)
  using p_id, p_status, p_comments;
  if p_status <> 'approved' then perform app.end_request(v, v_asked.request_id, 'lapsed');
  else
    -- Where one of a step is enough, the others are free; and nobody is asked a second time in a later one.
    execute format('update public.%1$I a set status = ''lapsed'' where request_id = $1 and (
        status = ''pending'' and sequence = $2 and not needs_all
        or status = ''waiting'' and (approver_id = $3 or not needs_all and exists (
          select from public.%1$I o where o.request_id = $1 and o.sequence = a.sequence and o.approver_id = $3)))', p_table)
    using v_asked.request_id, v_asked.sequence, auth.uid();
  end if;
  v_state := app.approval_state(p_table, v_record_id, p_revision);
  -- The others hear of the end, not of every step.
  perform app.tell_of_request(v, v_record, case when v_state = 'pending' then 'approval_given' else p_status end,
    case when v_state = 'pending' then '{}' else app.people_of(v_record, array[v_asked.requested_by]) end,
    case p_status when 'approved' then '“%s” is approved' when 'rejected' then '“%s” was rejected' else 'Changes are asked for in “%s”' end, p_comments);
  if v_state = 'pending' then perform app.ask_next(v, v_record, v_asked.request_id);
  else execute format('select %s($1, $2)', v.follows) using v_record_id, v_state; end if;
end $$;

select app.offer('public.decide_approval(text,uuid,text,integer,text)', 'authenticated');

create or replace function app.my_part_contracts() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(c.id), '{}') from public.pactora_contracts c
  where c.workspace_id = any ((select app.my_workspaces())::uuid[])
    and (c.is_personal or c.workspace_id <> all ((select app.my_agreement_workspaces())::uuid[])) and c.id in (
    select contract_id from public.pactora_approvals where approver_id = auth.uid()
    union select p.id from public.pactora_contracts p join public.inkseal_signers s on s.document_id = p.agreement_id
    where p.is_personal and lower(s.email) = (select app.my_email()) and (select app.has_proven_address()))
$$;

create or replace function app.pactora_follow_file() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.pactora_revise_contract(array[coalesce(new.contract_id, old.contract_id)]);
  return null;
end $$;

create or replace function app.pactora_hold_file() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.pactora_contracts where agreement_id = new.id) then
    raise exception 'This is signed as it was approved. Change the contract, and send it anew.' using errcode = 'PT409', detail = 'approved';
  end if;
  return new;
end $$;
set check_function_bodies = on;
-- End of the functions.

-- Found by their digest: an approver may have thousands.
alter policy of_part on public.pactora_contracts using (id in (select unnest(app.my_part_contracts())));

create trigger follow_new_file after insert on public.pactora_attachments for each row when (new.kind = 'contract') execute function app.pactora_follow_file();
create trigger follow_gone_file after delete on public.pactora_attachments for each row when (old.kind = 'contract') execute function app.pactora_follow_file();
create trigger hold_file before update of file_url on public.inkseal_documents for each row
  when (new.file_url is distinct from old.file_url) execute function app.pactora_hold_file();
