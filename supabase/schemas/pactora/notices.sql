-- Notices go out by e-mail as well where the workspace wants that, a few minutes later: who reads them at once needs no letter.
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
