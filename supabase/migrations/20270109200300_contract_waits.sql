-- Admins hear of approvals that wait for somebody who has left.

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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
  perform app.pactora_tell_of_left_approvers(p_workspace_id);
  perform app.start_day_rules('pactora', p_workspace_id, 'contract_expiring_soon', 'expiration_date', v_since, v_today);
  perform app.start_day_rules('pactora', p_workspace_id, 'renewal_deadline_approaching', 'renewal_notice_date', v_since, v_today);
  perform app.start_day_rules('pactora', p_workspace_id, 'contract_expired', 'expiration_date', v_since, v_today);
  perform app.pactora_start_waiting_rules(p_workspace_id, v_since, v_today);
  perform app.pactora_shorten_log(p_workspace_id);
end $$;

select app.offer('public.pactora_morning(uuid,date)', 'service_role');

create or replace function app.pactora_tell_of_left_approvers(p_workspace_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_admins constant uuid[] := array(select user_id from public.workspace_members where workspace_id = p_workspace_id and role in ('owner', 'admin'));
begin
  for v in
    with left_behind as materialized (
      select c, a.id, a.created_at::date as day from public.pactora_approvals a join public.pactora_contracts c on c.id = a.contract_id
      where c.workspace_id = p_workspace_id and a.status in ('pending', 'waiting') and not exists (
        select from public.workspace_members where workspace_id = p_workspace_id and user_id = a.approver_id and role <> 'guest')
    )
    select c, (c).id, (c).title from left_behind where app.pactora_is_new((c).id, id, 'approver_left', day)
  loop
    perform app.notify(v.c, 'approver_left', v_admins, jsonb_build_object('severity', 'warning', 'place', format('contracts/%s/approvals', v.id),
      'notice', format('“%s” waits for somebody who has left', v.title), 'message', 'Ask somebody else for the approval.'));
  end loop;
end $$;
set check_function_bodies = on;
-- End of the functions.
