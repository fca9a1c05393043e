-- Changes of the cap table are worked out by the functions "sharewick-change-cap-table" and
-- "sharewick-exercise-action" from the rows as they were read, and written here: all of them, or none
-- when someone else was faster.

-- Each row names the version it was worked out from ("seen"); a row without one is new.
create function app.write_rows(p_table regclass, p_company_id uuid, p_rows jsonb) returns void
language plpgsql set search_path = '' as $$
declare
  v_row jsonb;
  v_columns text;
  v_found int;
begin
  for v_row in select * from jsonb_array_elements(coalesce(p_rows, '[]')) loop
    select string_agg(quote_ident(key), ', ') into v_columns
    from jsonb_object_keys(v_row - 'seen' - 'company_id' - 'performed_by') key;
    if v_row ->> 'seen' is null then
      execute format(
        'insert into %1$s (company_id, %2$s) select $1, %2$s from jsonb_populate_record(null::%1$s, $2)',
        p_table, v_columns) using p_company_id, v_row;
    else
      execute format(
        'update %1$s t set (%2$s) = (select %2$s from jsonb_populate_record(null::%1$s, $2))
         where t.company_id = $1 and t.id = ($2 ->> ''id'')::uuid and t.updated_at = ($2 ->> ''seen'')::timestamptz',
        p_table, v_columns) using p_company_id, v_row;
      get diagnostics v_found = row_count;
      if v_found = 0 then
        raise exception 'Someone else changed these records in the meantime. Look at them again and repeat the change.'
          using errcode = 'PT409';
      end if;
    end if;
  end loop;
end $$;

create function public.sharewick_write_plan(p_company_id uuid, p_user_id uuid, p_plan jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v_part text[];
begin
  -- The entries carry the person who made the change, not the server that writes them.
  perform set_config('request.jwt.claims', jsonb_build_object('sub', p_user_id, 'role', 'authenticated')::text, true);
  -- In this order, since later rows point to earlier ones.
  foreach v_part slice 1 in array array[
    ['shareClasses', 'share_classes'], ['shareholders', 'shareholders'], ['rounds', 'funding_rounds'],
    ['safes', 'safes'], ['warrants', 'warrants'], ['grants', 'option_grants'], ['transactions', 'transactions'],
    ['closings', 'round_closings'], ['conversionRequests', 'safe_conversion_requests'],
    ['exerciseRequests', 'exercise_requests'], ['notifications', 'notifications']
  ] loop
    perform app.write_rows(('public.sharewick_' || v_part[2])::regclass, p_company_id, p_plan -> v_part[1]);
  end loop;
  if p_plan ? 'snapshot' then
    perform app.write_rows('public.sharewick_snapshots', p_company_id, jsonb_build_array(p_plan -> 'snapshot'));
  end if;
end $$;
select app.offer('public.sharewick_write_plan(uuid, uuid, jsonb)', 'service_role');

-- ---------------------------------------------------------------- new companies

-- Adds a company with all of its first records and settings: everything or nothing. It runs with
-- the caller's own rights, so the row rules of each table decide as always.
create function public.sharewick_add_company(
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
select app.offer('public.sharewick_add_company(uuid, jsonb, jsonb, jsonb)', 'authenticated');

-- Sets a company up with its first settings. Without a workspace it gets one of its own, for people
-- who may only look at where they are.
create function public.sharewick_create_company(
  p_company jsonb, p_settings jsonb, p_workspace_id uuid default null
) returns public.sharewick_companies language plpgsql set search_path = '' as $$
declare
  v_id uuid;
  v_company public.sharewick_companies;
begin
  if p_workspace_id is null then
    insert into public.workspaces (name) values (p_company ->> 'name') returning id into p_workspace_id;
  end if;
  v_id := public.sharewick_add_company(p_workspace_id, p_company, '{}', p_settings);
  select * into v_company from public.sharewick_companies where id = v_id;
  return v_company;
end $$;
select app.offer('public.sharewick_create_company(jsonb, jsonb, uuid)', 'authenticated');
