-- What a workspace's rules do to a contract. Each runs with the rights of the rule's author. Words may name "{{days}}", those that
-- the rule itself names.
create or replace function app.pactora_act(p_record_id uuid, p_action text, p_settings jsonb, p_details jsonb) returns void
language plpgsql set search_path = '' as $$
declare
  v public.pactora_contracts;
  v_known jsonb;
begin
  select * into v from public.pactora_contracts where id = p_record_id;
  v_known := to_jsonb(v) || p_details || jsonb_build_object(
    'days', coalesce(p_details -> 'days_before', p_details -> 'days_after', p_details -> 'days_pending'));
  case p_action
    when 'tag_contract' then perform public.change_tags('pactora_contracts', array[p_record_id], p_settings ->> 'tag');
    when 'archive_contract' then
      perform app.change_by_rule('public.pactora_contracts', p_record_id, jsonb_build_object('archived_at', now()));
    when 'send_notification' then
      perform app.notify(v, 'rule', array[app.pactora_keeper(v)], jsonb_build_object('notice', app.filled(p_settings ->> 'message', v_known)));
    when 'escalate_approval' then
      if not v.id = any (app.open_contracts(array[v.id], true)) then
        raise exception 'Whoever wrote this rule may not change this.' using errcode = '42501';
      end if;
      perform app.escalate_approvals('pactora_approvals', v.id);
    when 'create_obligation' then
      insert into public.pactora_obligations (workspace_id, contract_id, title, due_date, owner_id)
      values (v.workspace_id, v.id, app.filled(p_settings ->> 'title', v_known),
        app.workspace_day(v.workspace_id) + coalesce(app.whole(p_settings ->> 'days'), 0), v.owner_id);
    else raise exception 'Nobody knows the action “%” here.', p_action;
  end case;
end $$;
