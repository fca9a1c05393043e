-- Who wrote to whom today outlives the workspace it was written from: one after the other could be set up, used and
-- deleted. "writer" is a workspace, or all young ones of an account.
drop table app.people_reached;
create table app.people_reached (
  writer text not null,
  day date not null,
  address text not null,
  primary key (writer, day, address)
);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.count_letter(
  p_to text, p_sender uuid, p_workspace_id uuid default null, p_about text default null, p_per_day int default null
) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_address constant text := lower(trim(p_to));
  v_age constant interval := now() - (select created_at from public.workspaces where id = p_workspace_id);
  v_young_for constant int := case when v_age < interval '2 days' then 2 when v_age < interval '7 days' then 7 when v_age < interval '30 days' then 30 end;
  v_writer constant text := coalesce(
    (select created_by from public.workspaces where id = p_workspace_id) || ' within days ' || v_young_for, p_workspace_id::text);
  v_is_member constant boolean := exists (
    select from public.workspace_members m join auth.users u on u.id = m.user_id
    where m.workspace_id = p_workspace_id and lower(u.email) = v_address);
  v record;
  v_count int;
begin
  delete from app.letters where since < now() - interval '1 hour';
  for v in
    select * from (values
      ('by ' || p_sender, case when p_about is null then 100 end, 'You have sent very many letters.'),
      ('to ' || v_address, case when p_about is null then 5 end, 'This address got several letters already.'),
      (p_about || ' to ' || v_address, 5, 'This was sent to this address several times already.'),
      (case when v_is_member then p_workspace_id::text else v_writer end || ' to ' || v_address, case when v_is_member then 200 when v_age < interval '3 days' then 10 else 60 end,
        'This address got very many letters already.')
    ) as t (key, most, reason) where key is not null and most is not null
  loop
    insert into app.letters as l (key) values (v.key)
    on conflict (key) do update set count = l.count + (l.last_at < now())::int, last_at = now()
    returning count into v_count;
    if v_count > v.most then
      raise exception '% Try again in an hour.', v.reason using errcode = 'PT429', detail = 'throttled';
    end if;
  end loop;

  if v_age is null or v_is_member then return; end if;
  delete from app.people_reached where day < current_date;
  insert into app.people_reached (writer, day, address) values (v_writer, current_date, v_address) on conflict do nothing;
  if not found then return; end if;
  select count(*) into v_count from app.people_reached where writer = v_writer and day = current_date;
  if v_count > coalesce(p_per_day, case v_young_for when 2 then 50 when 7 then 200 when 30 then 1000 else 10000 end)
  then
    raise exception 'Your workspace has written to very many people today. The others can be written to tomorrow.'
      using errcode = 'PT429', detail = 'throttled';
  end if;
end $$;

select app.offer('public.count_letter(text,uuid,uuid,text,int)', 'service_role');

create or replace function public.ledgra_merge_settings(p_company_id uuid, p_patch jsonb) returns public.ledgra_companies
language plpgsql security definer set search_path = '' as $$
declare
  v_before constant uuid := app.posting_account(p_company_id, 'inventory');
  v_settings constant jsonb := (select settings from public.ledgra_companies where id = p_company_id);
  v_company public.ledgra_companies;
begin
  perform app.require_finance(p_company_id, 'settings.edit');
  -- Who closes a period, or approves large entries, isn't passed by whoever sets the policy for it.
  if exists (
    select from unnest('{period_lock_strength,period_lock_override_roles,approval_enabled,approval_required_over,
      auto_post_threshold,opening_balances_locked}'::text[]) key
    where p_patch ? 'accounting_policy' and app.setting('fiscora', p_patch, 'accounting_policy', key)
      is distinct from app.setting('fiscora', v_settings, 'accounting_policy', key))
  then
    perform app.require_finance(p_company_id, 'accounting.approve');
  end if;
  update public.ledgra_companies c set settings = (
    select coalesce(jsonb_object_agg(key, value), '{}') from jsonb_each(c.settings || p_patch)
    where value <> 'null' or not p_patch ? key)
  where id = p_company_id returning * into v_company;
  if v_before is distinct from app.posting_account(p_company_id, 'inventory') and exists (
    select from public.ledgra_stock_locations l join public.ledgra_items i on i.id = l.item_id
    where l.company_id = p_company_id and l.value <> 0 and i.inventory_account_id is null)
  then
    raise exception 'Stock is booked on "%". Choose that account on the items in stock before another becomes the default.',
      (select name from public.ledgra_accounts where id = v_before) using errcode = 'PT409';
  end if;
  perform app.log_finance(p_company_id, 'settings', p_company_id::text, 'updated',
    jsonb_build_object('keys', (select jsonb_agg(key) from jsonb_object_keys(p_patch) key))
      || app.changed_settings(v_settings, v_company.settings));
  return v_company;
end $$;

select app.offer('public.ledgra_merge_settings(uuid,jsonb)', 'authenticated');

create or replace function app.approval_amount(p_company_id uuid, p_currency text, p_rate numeric, p_total numeric) returns numeric
language sql stable security definer set search_path = '' as $$
  select round(case when p_currency = c.base_currency then p_total else greatest(p_total / p_rate, p_total / known.rate, p_total / lately.rate,
    p_total / lately.untouched, case when lately.untouched is null and set_rate.rate is null then p_total end) end, app.booked_digits(c.base_currency))
  from public.ledgra_companies c
  cross join lateral (select case when p_currency <> c.base_currency then app.exchange_rate(c.id, p_currency, current_date) end as rate) known
  cross join lateral (select c.settings #> array['fx', 'manual_rates', p_currency] as rate) set_rate
  cross join lateral (
    select min(rate) filter (where rate_date > current_date - 31) as rate,
      (array_agg(rate order by rate_date desc, rate) filter (where company_id is null or updated_at < now() - interval '1 day'))[1] as untouched
    from public.ledgra_fx_rates r
    where r.base_currency = c.base_currency and r.quote_currency = p_currency and (r.company_id is null or r.company_id = c.id)
  ) lately
  where c.id = p_company_id
$$;

create or replace function app.may_use_company_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path where not exists (
      select from public.ledgra_companies c
      where c.workspace_id::text = split_part(path, '/', 1) and c.id::text = split_part(path, '/', 4)
        and c.id = any (app.my_finance_companies(case when p_write then 'settings.edit' end))))
$$;
set check_function_bodies = on;
-- End of the functions.
