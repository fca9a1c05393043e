-- What a workspace's rules do to a contract. Each runs with the rights of the rule's author.
create or replace function app.pactora_act(p_record_id uuid, p_action text, p_settings jsonb, p_details jsonb) returns void
language plpgsql set search_path = '' as $$
declare v public.pactora_contracts;
begin
  select * into v from public.pactora_contracts where id = p_record_id;
  case p_action
    when 'tag_contract' then perform public.change_tags('pactora_contracts', array[p_record_id], p_settings ->> 'tag');
    when 'archive_contract' then
      perform app.change_by_rule('public.pactora_contracts', p_record_id, jsonb_build_object('archived_at', now()));
    when 'send_notification' then
      perform app.notify(v, 'rule', array[app.first_here(v.workspace_id, v.owner_id, v.created_by)],
        jsonb_build_object('notice', app.filled(p_settings ->> 'message', to_jsonb(v) || p_details)));
    else raise exception 'Nobody knows the action “%” here.', p_action;
  end case;
end $$;
