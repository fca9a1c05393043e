-- As before, and a company may also arrive with what its shares were valued at.
create or replace function public.sharewick_add_company(
  p_workspace_id uuid, p_company jsonb, p_records jsonb default '{}', p_settings jsonb default '{}'
) returns uuid language plpgsql set search_path = '' as $$
declare
  v_company uuid := gen_random_uuid();
  v_table text;
begin
  insert into public.sharewick_companies (
    id, workspace_id, name, jurisdiction, incorporation_date, authorized_shares, option_pool_authorized, par_value
  )
  select v_company, p_workspace_id, c.name, c.jurisdiction, c.incorporation_date,
    coalesce(c.authorized_shares, 10000000), coalesce(c.option_pool_authorized, 0), c.par_value
  from jsonb_populate_record(null::public.sharewick_companies, p_company) c;
  if p_settings <> '{}' then perform public.sharewick_merge_settings(v_company, p_settings); end if;

  -- In this order, since later records point to earlier ones.
  foreach v_table in array array[
    'share_classes', 'shareholders', 'funding_rounds', 'safes', 'warrants', 'option_grants',
    'transactions', 'board_seats', 'snapshots', 'valuations'
  ] loop
    perform app.write_rows(('public.sharewick_' || v_table)::regclass, v_company, p_records -> v_table);
  end loop;
  return v_company;
end $$;
