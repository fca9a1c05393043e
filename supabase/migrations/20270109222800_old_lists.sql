-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.sharewick_import_records(p_company_id uuid, p_payload jsonb) returns jsonb
language plpgsql set search_path = '' as $$
declare
  v_none constant uuid := '00000000-0000-0000-0000-000000000000';
  v_source text := coalesce(p_payload ->> 'source', 'a file');
  v_given int;
  v_count int;
  v_inserted int := 0;
  v_classes int := 0;
begin
  -- Two imports of one file at the same moment would both find nothing there.
  perform pg_advisory_xact_lock(hashtextextended('import ' || p_company_id, 0));
  select sum(jsonb_array_length(app.list(p_payload -> list))) into v_given
  from unnest(array['shareClasses', 'shareholders', 'rounds', 'grants']) list;

  insert into public.sharewick_share_classes (
    company_id, name, class_type, authorized_shares, price_per_share, original_issue_price,
    liquidation_preference, seniority)
  select p_company_id, trim(i.name), coalesce(i.class_type, app.class_type_of(i.name)),
    coalesce(i.authorized_shares, 0), i.price_per_share,
    case when coalesce(i.class_type, app.class_type_of(i.name)) = 'preferred' then nullif(i.price_per_share, 0) end,
    coalesce(i.liquidation_preference, 1), coalesce(i.seniority, 0)
  from (
    select distinct on (app.name_key(r.name)) r.*, n
    from jsonb_array_elements(app.list(p_payload -> 'shareClasses')) with ordinality e (item, n),
      jsonb_populate_record(null::public.sharewick_share_classes, e.item) r
    where (item ->> 'duplicate')::boolean is not true
    order by app.name_key(r.name), n
  ) i
  where not exists (select from public.sharewick_share_classes c
    where c.company_id = p_company_id and app.name_key(c.name) = app.name_key(i.name))
  order by i.n;
  get diagnostics v_inserted = row_count;

  -- Classes that only the holders name.
  insert into public.sharewick_share_classes (company_id, name, class_type)
  select p_company_id, i.name, app.class_type_of(i.name)
  from (
    select distinct on (app.name_key(item ->> 'share_class_name')) trim(item ->> 'share_class_name') as name
    from jsonb_array_elements(app.list(p_payload -> 'shareholders')) item
    where trim(item ->> 'share_class_name') <> ''
  ) i
  where not exists (select from public.sharewick_share_classes c
    where c.company_id = p_company_id and app.name_key(c.name) = app.name_key(i.name));
  get diagnostics v_classes = row_count;

  with classes as (
    select distinct on (app.name_key(name)) app.name_key(name) as key, id
    from public.sharewick_share_classes where company_id = p_company_id
    order by app.name_key(name), archived_at nulls first, created_at, id
  ), given as (
    select e.n, e.item, h.name, h.type, h.shares, h.invested_amount, h.notes, nullif(trim(h.email), '') as email,
      app.name_key(h.name) as name_key, coalesce(lower(trim(h.email)), '') as email_key,
      coalesce(h.share_class_id, c.id, v_none) as class_id,
      -- The same line twice; two lines with different shares are two holdings.
      row_number() over (partition by app.name_key(h.name), lower(trim(h.email)), coalesce(h.share_class_id, c.id),
        h.shares, h.invested_amount order by e.n) as copy
    from jsonb_array_elements(app.list(p_payload -> 'shareholders')) with ordinality e (item, n)
    cross join lateral jsonb_populate_record(null::public.sharewick_shareholders, e.item) h
    left join classes c on c.key = app.name_key(e.item ->> 'share_class_name')
  ), known as (
    select app.name_key(name) as name_key, coalesce(lower(trim(email)), '') as email_key,
      coalesce(share_class_id, v_none) as class_id
    from public.sharewick_shareholders where company_id = p_company_id and archived_at is null
  ), by_email as (
    select distinct email_key, class_id from known where email_key <> ''
  ), by_name as (
    select name_key, class_id, bool_or(email_key = '') as lacks_email from known group by name_key, class_id
  )
  insert into public.sharewick_shareholders (
    company_id, name, email, type, shares, share_class_id, invested_amount, notes)
  select p_company_id, trim(g.name), g.email, coalesce(g.type, 'entity'), coalesce(g.shares, 0),
    nullif(g.class_id, v_none), g.invested_amount,
    case when g.item ? 'notes' then g.notes else 'Imported from ' || v_source end
  from given g
  left join by_email m on m.email_key = g.email_key and m.class_id = g.class_id
  left join by_name w on w.name_key = g.name_key and w.class_id = g.class_id
  where not coalesce((g.item ->> 'duplicate')::boolean, g.copy > 1 or m.email_key is not null
    or w.name_key is not null and (w.lacks_email or g.email_key = ''))
  order by g.n;
  get diagnostics v_count = row_count;
  v_inserted := v_inserted + v_count;

  -- Without a price, a preferred class would pay its investors as common holders. Where the file names
  -- none, it is what the largest of them paid.
  update public.sharewick_share_classes c set price_per_share = p.price, original_issue_price = p.price
  from (
    select distinct on (share_class_id) share_class_id, trim_scale(round(invested_amount / shares, 8)) as price
    from public.sharewick_shareholders
    where company_id = p_company_id and archived_at is null and shares > 0 and invested_amount > 0
    order by share_class_id, invested_amount desc, id
  ) p
  where c.id = p.share_class_id and c.created_at = now() and c.class_type = 'preferred'
    and coalesce(c.original_issue_price, c.price_per_share, 0) = 0;

  insert into public.sharewick_funding_rounds (
    company_id, name, status, round_date, raised_amount, pre_money_valuation, post_money_valuation,
    price_per_share, shares_issued, lead_investor)
  select p_company_id, trim(i.name), case when i.round_date > current_date then 'open' else 'closed' end,
    i.round_date, coalesce(i.raised_amount, 0), coalesce(i.pre_money_valuation, 0),
    coalesce(i.post_money_valuation, 0), coalesce(i.price_per_share, 0), coalesce(i.shares_issued, 0), i.lead_investor
  from (
    select distinct on (app.name_key(r.name)) r.*, n
    from jsonb_array_elements(app.list(p_payload -> 'rounds')) with ordinality e (item, n),
      jsonb_populate_record(null::public.sharewick_funding_rounds, e.item) r
    where (item ->> 'duplicate')::boolean is not true
    order by app.name_key(r.name), n
  ) i
  where not exists (select from public.sharewick_funding_rounds r
    where r.company_id = p_company_id and app.name_key(r.name) = app.name_key(i.name))
  order by i.n;
  get diagnostics v_count = row_count;
  v_inserted := v_inserted + v_count;

  -- A person may get two grants on one day, so equal grants of one file are all added; those that the
  -- company has are counted off against them.
  with holders as (
    select id, app.name_key(name) as name_key, coalesce(lower(trim(email)), '') as email_key, created_at
    from public.sharewick_shareholders where company_id = p_company_id and archived_at is null
  ), by_email as (
    select distinct on (email_key) * from holders where email_key <> '' order by email_key, created_at, id
  ), by_name as (
    select distinct on (name_key) * from holders order by name_key, created_at, id
  ), given as (
    select e.n, (e.item ->> 'duplicate')::boolean as is_duplicate, g.*, app.name_key(g.recipient_name) as name_key, coalesce(lower(trim(g.recipient_email)), '') as email_key,
      row_number() over (partition by app.name_key(g.recipient_name), g.grant_date, g.shares_granted, g.strike_price
        order by e.n) as copy
    from jsonb_array_elements(app.list(p_payload -> 'grants')) with ordinality e (item, n),
      jsonb_populate_record(null::public.sharewick_option_grants, e.item) g
  ), known as (
    select app.name_key(recipient_name) as name_key, grant_date, shares_granted, strike_price, count(*) as copies
    from public.sharewick_option_grants where company_id = p_company_id and archived_at is null
    group by 1, 2, 3, 4
  )
  insert into public.sharewick_option_grants (
    company_id, shareholder_id, recipient_name, recipient_email, grant_date, grant_type, status, shares_granted,
    shares_vested, shares_exercised, strike_price, current_fmv, vesting_start_date, vesting_period_months,
    cliff_months, vesting_schedule, notes)
  select p_company_id, coalesce(m.id, w.id), trim(g.recipient_name), nullif(trim(g.recipient_email), ''),
    coalesce(g.grant_date, current_date), g.grant_type,
    case when g.shares_exercised >= g.shares_granted then 'exercised'
      when g.shares_vested >= g.shares_granted then 'fully_vested' else 'vesting' end,
    g.shares_granted, coalesce(g.shares_vested, 0), coalesce(g.shares_exercised, 0), coalesce(g.strike_price, 0),
    nullif(g.current_fmv, 0), coalesce(g.vesting_start_date, g.grant_date, current_date), g.vesting_period_months,
    g.cliff_months, coalesce(g.vesting_schedule, 'monthly'), 'Imported from ' || v_source
  from given g
  left join by_email m on m.email_key = g.email_key
  left join by_name w on w.name_key = g.name_key and (w.email_key = '' or g.email_key = '')
  left join known k on k.name_key = g.name_key and k.grant_date = g.grant_date
    and k.shares_granted = g.shares_granted and k.strike_price = coalesce(g.strike_price, 0)
  where coalesce(not g.is_duplicate, g.copy > coalesce(k.copies, 0))
  order by g.n;
  get diagnostics v_count = row_count;
  v_inserted := v_inserted + v_count;
  if v_count > 0 then
    perform app.tie_to_staff(array_agg(id)) from public.sharewick_option_grants
    where company_id = p_company_id and created_at = now();
  end if;

  return jsonb_build_object('inserted', v_inserted + v_classes, 'skipped', v_given - v_inserted);
end $$;

select app.offer('public.sharewick_import_records(uuid,jsonb)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
