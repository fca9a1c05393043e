-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.offerly_open_page(p_link_id uuid, p_visitor text, p_session text default null, p_referrer text default null)
returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_link public.offerly_shared_links;
  v_view_id uuid;
begin
  select * into strict v_link from public.offerly_shared_links where id = p_link_id;
  if p_visitor <> '' and app.let_visitor('offerly ' || v_link.id, p_visitor) then
    insert into public.offerly_page_views (workspace_id, link_id, page, session_id, referrer)
    values (v_link.workspace_id, v_link.id, v_link.target, nullif(p_session, ''), nullif(p_referrer, '')) returning id into v_view_id;
    if not exists (select from public.offerly_page_views where link_id = v_link.id and id <> v_view_id) then
      perform app.happened(v_link, 'opened', array[v_link.created_by], '{"by": "A visitor", "notice": "Your link was opened for the first time"}');
    end if;
  end if;
  return jsonb_build_object(
    'title', v_link.title,
    'view', v_view_id,
    'company', coalesce(app.offerly_setting(v_link.workspace_id, 'page.company'), (
      -- The name that every new workspace has is nobody's.
      select name from public.workspaces where id = v_link.workspace_id and (is_named or name not like '% Workspace')), ''),
    'accent', app.offerly_setting(v_link.workspace_id, 'page.accent'),
    'footer', app.offerly_setting(v_link.workspace_id, 'page.footer'),
    'sections', (
      select coalesce(jsonb_agg(jsonb_build_object('id', id, 'title', published_title, 'body', published_body) order by position, id), '[]')
      from public.offerly_content_sections
      where workspace_id = v_link.workspace_id and page = v_link.target and status = 'published'
        and coalesce(publish_at <= now(), true) and coalesce(expire_at > now(), true)));
end $$;

select app.offer('public.offerly_open_page(uuid,text,text,text)', 'service_role');

create or replace function public.pactora_morning(p_workspace_id uuid, p_since date default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_today constant date := app.workspace_day(p_workspace_id);
  v_since constant date := coalesce(p_since, v_today - 1);
begin
  if not exists (select from public.workspaces where id = p_workspace_id) then return; end if;
  update public.pactora_contracts set status = 'active', former_end = null
  where workspace_id = p_workspace_id and (status = 'signed' and effective_date <= v_today
    or status = 'renewed' and coalesce(former_end, '-infinity') < v_today);
  perform app.pactora_renew_by_itself(p_workspace_id, v_today);
  update public.pactora_contracts set status = 'expired'
  where workspace_id = p_workspace_id and status = 'active' and expiration_date < v_today and not auto_renew;

  perform app.pactora_remind_of_dates(p_workspace_id, v_since, v_today);
  perform app.pactora_remind_of_obligations(p_workspace_id, v_since, v_today);
  perform app.pactora_remind_of_approvals(p_workspace_id, v_today);
  perform app.pactora_tell_of_left_approvers(p_workspace_id);
  perform app.start_day_rules('pactora', p_workspace_id, 'contract_expiring_soon', 'expiration_date', v_since, v_today);
  perform app.start_day_rules('pactora', p_workspace_id, 'renewal_deadline_approaching', 'renewal_notice_date', v_since, v_today);
  perform app.start_day_rules('pactora', p_workspace_id, 'contract_expired', 'expiration_date', v_since, v_today);
  perform app.pactora_start_waiting_rules(p_workspace_id, v_since, v_today);
  perform app.pactora_shorten_log(p_workspace_id);
end $$;

select app.offer('public.pactora_morning(uuid,date)', 'service_role');

create or replace function app.pactora_remind_of_approvals(p_workspace_id uuid, p_today date) returns void
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  for v in
    select c as contract, c.id, c.title, a.id as approval_id, a.approver_id, a.requested_by, a.due_date, a.due_date < p_today as is_late
    from public.pactora_approvals a join public.pactora_contracts c on c.id = a.contract_id
    where c.workspace_id = p_workspace_id and c.archived_at is null and a.status = 'pending' and a.due_date <= p_today + 1 order by a.due_date, a.id
  loop
    continue when not app.pactora_is_new(v.id, v.approval_id, case when v.is_late then 'approval_late' else 'approval_due' end, v.due_date);
    perform app.notify(v.contract, 'approval_due', array[case when v.is_late then v.requested_by else v.approver_id end], jsonb_build_object(
      'severity', 'warning', 'place', format('contracts/%s/approvals', v.id)) || case when v.is_late then jsonb_build_object(
        'notice', format('%s hasn’t decided about “%s”', app.person_label(v.approver_id), v.title),
        'message', 'Remind them, or take the request back and ask somebody else.')
      else jsonb_build_object('notice', format('“%s” waits for your approval until %s', v.title, app.written_day(v.due_date))) end);
  end loop;
end $$;

create or replace function app.pactora_mail_notice() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_setting constant text := case
    when new.event = 'created' then 'contractCreated'
    when new.event in ('signed', 'not_signed') then 'contractSigned'
    when new.event in ('approval_requested', 'approval_due') then 'approvalRequired'
    when new.event = 'obligation_due' then 'obligationDue'
    when new.event in ('expires', 'notice_ends', 'renewal_open') then 'contractExpiring'
    when new.event = 'amendment_requested' then 'amendmentRequested' end;
begin
  if v_setting is not null and app.pactora_setting(new.workspace_id, 'notif.' || v_setting) = 'true' then
    perform public.schedule_work('pactora-notice-mail', jsonb_build_object('notice_id', new.id), now() + interval '3 minutes');
  end if;
  return null;
end $$;

create or replace function app.pactora_guard_status() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_missing text;
begin
  if new.status = any ('{pending_approval,approved,pending_signature,signed}') then
    raise exception 'This follows from approvals and signatures, and can’t be set by hand.' using errcode = 'PT409', detail = 'status';
  elsif tg_op = 'INSERT' then return new;
  elsif new.status = 'renewed' then
    raise exception 'Say until when it goes on: renew it under “Renewals”.' using errcode = 'PT409', detail = 'renewed';
  elsif old.status = 'pending_signature' then
    raise exception 'This contract is out to be signed. Withdraw it in Inkseal first.' using errcode = 'PT409', detail = 'out';
  elsif new.status in ('draft', 'negotiation') and old.execution_date is not null then
    raise exception 'This contract was signed. Draw up a new one for what changes.' using errcode = 'PT409', detail = 'signed';
  elsif new.status = 'terminated' and old.status = any ('{draft,negotiation,pending_approval,approved,cancelled}') then
    raise exception 'Only a contract that was in force is terminated. Cancel this one.' using errcode = 'PT409', detail = 'status';
  elsif new.status = any ('{active,expired}') and old.status = any ('{draft,negotiation,pending_approval,approved,cancelled}') then
    -- Nor by way of a status from which it would go on.
    v_missing := coalesce(app.pactora_missing_approval(new),
      case when old.execution_date is null then 'Nobody has signed this contract here. Say who signed it where, or add the scan.' end);
    if v_missing is not null then raise exception '%', v_missing using errcode = 'PT409', detail = 'not_signed'; end if;
  end if;
  return new;
end $$;

create or replace function app.pactora_guard_deletion() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if old.status = 'pending_signature' then
    raise exception 'This contract is out to be signed. Withdraw it in Inkseal first.' using errcode = 'PT409', detail = 'out';
  elsif old.execution_date is not null and not old.workspace_id = any (app.my_workspaces('admin')) then
    raise exception 'Only admins delete a contract that was signed. Archive it instead.' using errcode = '42501', detail = 'signed';
  end if;
  return old;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger guard_deletion before delete on public.pactora_contracts for each row
  when (current_user = 'authenticated') execute function app.pactora_guard_deletion();
