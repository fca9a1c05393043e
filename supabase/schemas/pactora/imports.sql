-- Contracts from a file, each with its counterparty. Nobody is told of them and no rule acts: they are years old. What was
-- imported before stays as it is, and the answer says how many are new.
create or replace function public.pactora_import(p_workspace_id uuid, p_rows jsonb) returns int
language plpgsql set search_path = '' as $$
declare
  v_new jsonb;
  -- Of what comes at once the last is on top, as of what comes one after the other.
  v_ids constant uuid[] := array(select gen_random_uuid() as id from jsonb_array_elements(p_rows) order by 1 desc);
begin
  if jsonb_array_length(p_rows) > 500 then
    raise exception 'These are too many at once: at most 500 can be sent.' using errcode = 'PT413', detail = 'too_many';
  end if;
  perform set_config('app.is_quiet', 'on', true);
  select jsonb_agg(r || jsonb_build_object('workspace_id', p_workspace_id, 'id', v_ids[n], 'parties', case
    when r ->> 'counterparty' is null then '[]'
    else jsonb_build_array(jsonb_build_object('name', r ->> 'counterparty', 'company', r ->> 'counterparty', 'email', r ->> 'email')) end) order by n) into v_new
  from jsonb_array_elements(p_rows) with ordinality e (r, n)
  where n not in (
    select n from jsonb_array_elements(p_rows) with ordinality e (r, n)
    join public.pactora_contracts c on c.workspace_id = p_workspace_id and c.title = r ->> 'title'
    where case when r ->> 'contract_number' <> '' then c.contract_number = r ->> 'contract_number'
      else (c.counterparty, c.effective_date, c.expiration_date, c.value, c.currency) is not distinct from
        (r ->> 'counterparty', (r ->> 'effective_date')::date, (r ->> 'expiration_date')::date, (r ->> 'value')::numeric, coalesce(r ->> 'currency', 'USD')) end);
  if v_new is not null then perform app.pactora_add_contracts(v_new); end if;
  perform set_config('app.is_quiet', '', true);
  return coalesce(jsonb_array_length(v_new), 0);
end $$;
select app.offer('public.pactora_import(uuid,jsonb)', 'authenticated');
