-- Contracts from a file, each with its counterparty. Nobody is told of them and no rule acts: they are years old.
create or replace function public.pactora_import(p_workspace_id uuid, p_rows jsonb) returns int
language plpgsql set search_path = '' as $$
declare
  v_row jsonb;
  v_count int := 0;
begin
  if jsonb_array_length(p_rows) > 500 then
    raise exception 'These are too many at once: at most 500 can be sent.' using errcode = 'PT413', detail = 'too_many';
  end if;
  perform set_config('app.is_quiet', 'on', true);
  for v_row in select jsonb_array_elements(p_rows) loop
    perform public.pactora_draw_up(v_row || jsonb_build_object('workspace_id', p_workspace_id),
      case when v_row ->> 'counterparty' is null then '[]' else jsonb_build_array(jsonb_build_object(
        'name', v_row ->> 'counterparty', 'company', v_row ->> 'counterparty', 'email', v_row ->> 'email')) end);
    v_count := v_count + 1;
  end loop;
  perform set_config('app.is_quiet', '', true);
  return v_count;
end $$;
select app.offer('public.pactora_import(uuid,jsonb)', 'authenticated');
