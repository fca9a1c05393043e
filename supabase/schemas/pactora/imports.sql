-- Contracts from a file, each with its counterparty. Nobody is told of them and no rule acts: they are years old. What was
-- imported before stays as it is, and the answer says how many are new.
create or replace function public.pactora_import(p_workspace_id uuid, p_rows jsonb) returns int
language plpgsql set search_path = '' as $$
declare
  v record;
  v_count int := 0;
  -- Of what comes at once the last is on top, as of what comes one after the other.
  v_ids constant uuid[] := array(select gen_random_uuid() as id from jsonb_array_elements(p_rows) order by 1 desc);
begin
  if jsonb_array_length(p_rows) > 500 then
    raise exception 'These are too many at once: at most 500 can be sent.' using errcode = 'PT413', detail = 'too_many';
  end if;
  perform set_config('app.is_quiet', 'on', true);
  for v in
    select r, n from jsonb_array_elements(p_rows) with ordinality e (r, n)
    where n not in (
      select n from jsonb_array_elements(p_rows) with ordinality e (r, n)
      join public.pactora_contracts c on c.workspace_id = p_workspace_id and c.title = r ->> 'title'
      where case when r ->> 'contract_number' <> '' then c.contract_number = r ->> 'contract_number'
        else (c.counterparty, c.effective_date, c.expiration_date, c.value, c.currency) is not distinct from
          (r ->> 'counterparty', (r ->> 'effective_date')::date, (r ->> 'expiration_date')::date, (r ->> 'value')::numeric, coalesce(r ->> 'currency', 'USD')) end)
    order by n
  loop
    perform public.pactora_draw_up(v.r || jsonb_build_object('workspace_id', p_workspace_id, 'id', v_ids[v.n]),
      case when v.r ->> 'counterparty' is null then '[]' else jsonb_build_array(jsonb_build_object(
        'name', v.r ->> 'counterparty', 'company', v.r ->> 'counterparty', 'email', v.r ->> 'email')) end);
    v_count := v_count + 1;
  end loop;
  perform set_config('app.is_quiet', '', true);
  return v_count;
end $$;
select app.offer('public.pactora_import(uuid,jsonb)', 'authenticated');
