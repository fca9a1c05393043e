alter table public.sharewick_option_grants add column measured_with jsonb check (jsonb_typeof(measured_with) = 'object');
comment on column public.sharewick_option_grants.measured_with is
  'The assumptions of its fair value. Without its own, a grant is measured with the company''s.';

alter table public.sharewick_option_grants add column early_vests jsonb not null default '[]'
  check (jsonb_typeof(early_vests) = 'array');
comment on column public.sharewick_option_grants.early_vests is
  'The vesting events of this grant, each with its day and shares. They are kept in their own table.';

alter table public.sharewick_transactions add column instrument_shares bigint
  check (instrument_shares between 1 and 9007199254740991);
comment on column public.sharewick_transactions.instrument_shares is
  'What the entry used up of its warrant, where the holder paid with a part of the shares.';

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.guard_signatures() returns trigger language plpgsql set search_path = '' as $$
declare
  v_is_admin constant boolean := new.company_id = any (app.my_managed_companies());
  v_before jsonb := case when tg_op = 'UPDATE' then old.signers else '[]' end;
  v_asked constant jsonb := v_before;
  v_signers jsonb := '[]';
  v_signer jsonb;
  v_place int;
begin
  -- Signed where the caller is an admin, it would count where they are not.
  if tg_op = 'UPDATE' and new.company_id <> old.company_id then
    raise exception 'A consent stays with its company.' using errcode = '42501';
  end if;
  for v_signer in select * from jsonb_array_elements(new.signers) loop
    -- Who signs where is known to the server alone, and stays with the person who was asked.
    v_signer := (v_signer - 'signer_id') || coalesce((
      select jsonb_build_object('signer_id', value -> 'signer_id') from jsonb_array_elements(v_asked)
      where value ? 'signer_id' and value -> 'name' = v_signer -> 'name'
        and value -> 'email' is not distinct from v_signer -> 'email' limit 1), '{}');
    if v_signer ->> 'signed_at' is not null then
      select n - 1 into v_place from jsonb_array_elements(v_before) with ordinality as signer (value, n)
      where value -> 'name' = v_signer -> 'name' and value -> 'signed_at' = v_signer -> 'signed_at' limit 1;
      if found then
        v_signer := v_before -> v_place;
        -- Each counts once.
        v_before := v_before - v_place;
      elsif v_is_admin then
        v_signer := v_signer || jsonb_build_object(
          'signed_at', least((v_signer ->> 'signed_at')::timestamptz, now()), 'recorded_by', auth.uid(), 'recorded_at', now());
      else
        raise exception 'Only workspace admins can record a signature.' using errcode = '42501';
      end if;
    end if;
    v_signers := v_signers || jsonb_build_array(v_signer);
  end loop;
  if not v_is_admin and exists (select from jsonb_array_elements(v_before) where value ->> 'signed_at' is not null) then
    raise exception 'Only workspace admins can take a signature back.' using errcode = '42501';
  end if;
  new.signers := v_signers;
  return new;
end $$;

create or replace function app.settle_consent() returns trigger language plpgsql set search_path = '' as $$
declare
  v_signed constant int := (select count(*) from jsonb_array_elements(new.signers) where value ->> 'signed_at' is not null);
  v_missing constant int := new.required_signers - v_signed;
begin
  -- A backup brings back what was on record.
  if current_setting('app.restoring', true) = 'on' then return new; end if;
  if tg_op = 'UPDATE' and (new.title, new.body_markdown) is distinct from (old.title, old.body_markdown)
    and exists (select from jsonb_array_elements(old.signers) where value ->> 'signed_at' is not null)
  then
    raise exception 'Somebody has signed this text. Write a new consent instead.' using errcode = '23514';
  end if;
  if new.status = 'circulated' and new.required_signers > 0 and v_missing <= 0 then
    new.status := 'approved';
    new.approved_at := now();
  elsif new.status = 'approved' and v_missing > 0
    and (tg_op = 'INSERT' or old.status <> 'approved' or new.signers <> old.signers)
  then
    raise exception '% more % needed before this is approved.', v_missing,
      case v_missing when 1 then 'signature is' else 'signatures are' end using errcode = '23514';
  end if;
  return new;
end $$;

create or replace function app.note_consent_signature() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.sharewick_board_consents c set signers = (
    select jsonb_agg(case when value ->> 'signer_id' = new.id::text
      then value || jsonb_build_object('signed_at', coalesce(new.signed_at, now())) else value end order by n)
    from jsonb_array_elements(c.signers) with ordinality s (value, n))
  where c.signers @> jsonb_build_array(jsonb_build_object('signer_id', new.id));
  return null;
end $$;

create or replace function public.sharewick_restore_backup(
  p_company_id uuid, p_records jsonb, p_company jsonb default null, p_settings jsonb default null
) returns jsonb language plpgsql set search_path = '' as $$
declare
  v_counts jsonb := '{}';
  v_table text;
begin
  perform set_config('app.restoring', 'on', true);
  if p_company is not null then
    update public.sharewick_companies c set
      jurisdiction = p.jurisdiction, incorporation_date = p.incorporation_date,
      authorized_shares = coalesce(p.authorized_shares, c.authorized_shares), par_value = p.par_value,
      option_pool_authorized = coalesce(p.option_pool_authorized, c.option_pool_authorized),
      description = p.description
    from jsonb_populate_record(null::public.sharewick_companies, p_company) p where c.id = p_company_id;
    if not found then
      raise exception 'You may not change this company.' using errcode = '42501';
    end if;
  end if;
  if p_settings is not null then perform public.sharewick_merge_settings(p_company_id, p_settings - 'access'); end if;
  -- In this order, since later records point to earlier ones.
  foreach v_table in array app.backup_tables() loop
    v_counts := v_counts || jsonb_build_object(v_table,
      app.add_records(('public.sharewick_' || v_table)::regclass, p_company_id, p_records -> v_table));
  end loop;
  return v_counts;
end $$;

select app.offer('public.sharewick_restore_backup(uuid,jsonb,jsonb,jsonb)', 'authenticated');

create or replace function public.sharewick_ask_for_exercise(
  p_grant_id uuid, p_shares bigint, p_payment_method text, p_email text
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v_grant public.sharewick_option_grants;
  v_request uuid;
begin
  select * into v_grant from public.sharewick_option_grants where id = p_grant_id;
  insert into public.sharewick_exercise_requests (company_id, grant_id, shares, payment_method, requested_by_email)
  values (v_grant.company_id, p_grant_id, p_shares, p_payment_method, p_email) returning id into v_request;
  insert into public.sharewick_notifications
    (company_id, type, title, message, severity, related_entity_type, related_entity_id, action_url)
  values (v_grant.company_id, 'exercise', v_grant.recipient_name || ' asks for an exercise',
    replace(to_char(p_shares, 'FM999,999,999,999'), ',', e'\u202f') || ' options wait for a decision.',
    'info', 'grant', p_grant_id, '#view=grants/exercises');
  return v_request;
end $$;

select app.offer('public.sharewick_ask_for_exercise(uuid,bigint,text,text)', 'service_role');

create or replace function public.sharewick_save_assumptions(
  p_company_id uuid, p_before jsonb, p_next jsonb, p_from date
) returns void language plpgsql set search_path = '' as $$
begin
  perform public.sharewick_merge_settings(p_company_id, jsonb_build_object('stock_comp_expense', p_next));
  update public.sharewick_option_grants
  set measured_with = case when grant_date < p_from then p_before end
  where company_id = p_company_id and (measured_with is null) = (grant_date < p_from);
end $$;

select app.offer('public.sharewick_save_assumptions(uuid,jsonb,jsonb,date)', 'authenticated');

create or replace function app.early_vests(p_grant_id uuid) returns jsonb
language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_object('day', vest_date, 'shares', shares) order by vest_date, id), '[]')
  from public.sharewick_vesting_events where grant_id = p_grant_id
$$;

create or replace function app.note_vesting_event() returns trigger language plpgsql set search_path = '' as $$
begin
  update public.sharewick_option_grants set early_vests = app.early_vests(id)
  where id in (old.grant_id, new.grant_id);
  return null;
end $$;

create or replace function public.sharewick_person_equity(p_company_id uuid, p_email text, p_shareholder_id uuid default null)
returns jsonb language sql stable security definer set search_path = '' as $$
  with named as (
    select app.name_key(name) as name_key from public.sharewick_shareholders
    where company_id = p_company_id and archived_at is null
      and (id = p_shareholder_id or lower(trim(email)) = p_email)
  ), own_names as (
    -- A round that closes asks for no address, so a second class may stand under the name alone. It is the
    -- same person, as the cap table counts them, unless somebody else of that name has an address.
    select name_key from named n where not exists (
      select from public.sharewick_shareholders o
      where o.company_id = p_company_id and o.archived_at is null and app.name_key(o.name) = n.name_key
        and lower(trim(o.email)) <> p_email and o.id is distinct from p_shareholder_id and trim(o.email) <> '')
  ), holders as (
    select * from public.sharewick_shareholders
    where company_id = p_company_id and archived_at is null
      and (id = p_shareholder_id or lower(trim(email)) = p_email
        or (coalesce(trim(email), '') = '' and app.name_key(name) in (select name_key from own_names)))
  ), grants as (
    select * from public.sharewick_option_grants
    where company_id = p_company_id and archived_at is null
      and (lower(trim(recipient_email)) = p_email or shareholder_id in (select id from holders))
  )
  select jsonb_build_object(
    'company', c.name,
    'workspace_id', c.workspace_id,
    'currency', (select settings ->> 'currency' from public.sharewick_settings where company_id = c.id),
    'region', (select coalesce(settings ->> 'region', settings ->> 'regionCode')
      from public.sharewick_settings where company_id = c.id),
    'logo_url', (select logo_url from public.sharewick_investor_portals where company_id = c.id),
    'brand_color', (select brand_color from public.sharewick_investor_portals where company_id = c.id),
    'holders', (select coalesce(jsonb_agg(jsonb_build_object(
        'id', h.id, 'name', h.name, 'shares', h.shares, 'class', k.name, 'terms', case when k.id is not null then
          jsonb_build_object('class_type', k.class_type, 'price_per_share', k.price_per_share,
            'original_issue_price', k.original_issue_price, 'conversion_price', k.conversion_price) end)
        order by h.shares desc), '[]')
      from holders h left join public.sharewick_share_classes k on k.id = h.share_class_id),
    'round_price', (select price_per_share from public.sharewick_funding_rounds
      where company_id = c.id and status = 'closed' and price_per_share > 0 and archived_at is null
      order by round_date desc nulls last, created_at desc limit 1),
    'grants', (select coalesce(jsonb_agg(to_jsonb(g) order by g.grant_date desc, g.id), '[]') from grants g),
    -- The links of offers that wait for an answer: whoever reads this has proved the address already.
    'offers', (select coalesce(jsonb_agg(jsonb_build_object(
        'grant_id', l.grant_id, 'token', l.token)), '[]')
      from public.sharewick_grant_links l join grants g on g.id = l.grant_id
      where g.status = 'offered' and lower(trim(g.recipient_email)) = p_email
        and l.is_active and coalesce(l.expires_at > now(), true)),
    'requests', (select coalesce(jsonb_agg(jsonb_build_object('grant_id', r.grant_id, 'shares', r.shares,
        'status', r.status, 'requested_at', r.requested_at, 'reason', r.decision_reason) order by r.requested_at desc), '[]')
      from public.sharewick_exercise_requests r where r.grant_id in (select id from grants)),
    'transactions', (select coalesce(jsonb_agg(to_jsonb(t) order by t.created_at desc, t.id), '[]')
      from public.sharewick_transactions t where company_id = c.id and (
        shareholder_id in (select id from holders) or from_shareholder_id in (select id from holders)
        or to_shareholder_id in (select id from holders))),
    'valuations', (select coalesce(jsonb_agg(to_jsonb(v) order by v.valuation_date desc, v.created_at desc), '[]')
      from public.sharewick_valuations v where company_id = c.id and valuation_date <= current_date),
    'documents', (select coalesce(jsonb_agg(to_jsonb(d) order by d.created_at desc, d.id), '[]')
      from public.sharewick_documents d where company_id = c.id and status = 'executed'
        and (shareholder_id in (select id from holders) or grant_id in (select id from grants)))
  )
  from public.sharewick_companies c where c.id = p_company_id
$$;

select app.offer('public.sharewick_person_equity(uuid,text,uuid)', 'service_role');

create or replace function app.class_type_of(p_name text) returns text language sql immutable set search_path = '' as $$
  -- "Series A" and "Seed" are sold to investors, who are paid before the common holders.
  select case when p_name ~* 'pref|\mseries\M|^\s*seed\M' then 'preferred' when p_name ~* 'option|pool' then 'option_pool' else 'common' end
$$;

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
  )
  insert into public.sharewick_shareholders (
    company_id, name, email, type, shares, share_class_id, invested_amount, notes)
  select p_company_id, trim(g.name), g.email, coalesce(g.type, 'entity'), coalesce(g.shares, 0),
    nullif(g.class_id, v_none), g.invested_amount,
    case when g.item ? 'notes' then g.notes else 'Imported from ' || v_source end
  from given g
  where not coalesce((g.item ->> 'duplicate')::boolean, g.copy > 1
    or exists (select from known k
      where k.email_key = g.email_key and k.class_id = g.class_id and g.email_key <> '')
    or exists (select from known k
      where k.name_key = g.name_key and k.class_id = g.class_id and (k.email_key = '' or g.email_key = '')))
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
    select e.n, g.*, app.name_key(g.recipient_name) as name_key, coalesce(lower(trim(g.recipient_email)), '') as email_key,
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
  where g.copy > coalesce(k.copies, 0)
  order by g.n;
  get diagnostics v_count = row_count;
  v_inserted := v_inserted + v_count;

  return jsonb_build_object('inserted', v_inserted + v_classes, 'skipped', v_given - v_inserted);
end $$;

select app.offer('public.sharewick_import_records(uuid,jsonb)', 'authenticated');

create or replace function app.keep_holder_on_record() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- A company that is being deleted takes its holders along.
  if exists (select from public.sharewick_companies where id = old.company_id) and exists (
    select from public.sharewick_transactions where company_id = old.company_id
      and old.id in (shareholder_id, from_shareholder_id, to_shareholder_id)
  ) then
    raise exception '% stands in the ledger. Archive them instead.', old.name using errcode = '23503';
  end if;
  return old;
end $$;

create or replace function public.sharewick_holders(p_company_id uuid) returns setof public.sharewick_shareholders
language plpgsql stable security definer set search_path = '' as $$
declare
  v_sees_all constant boolean := p_company_id = any (app.my_companies('ownership'));
  v_holder public.sharewick_shareholders;
begin
  if p_company_id = any (app.my_companies('records')) then
    return query select * from public.sharewick_shareholders where company_id = p_company_id;
    return;
  end if;
  for v_holder in
    select * from public.sharewick_shareholders where company_id = p_company_id and (v_sees_all
      or lower(email) = app.my_email() and p_company_id = any (app.my_member_companies()))
  loop
    v_holder.notes := null;
    return next v_holder;
  end loop;
end $$;

select app.offer('public.sharewick_holders(uuid)', 'authenticated');

create or replace function public.sharewick_rounds(p_company_id uuid) returns setof public.sharewick_funding_rounds
language plpgsql stable security definer set search_path = '' as $$
declare v_round public.sharewick_funding_rounds;
begin
  if p_company_id = any (app.my_companies('records')) then
    return query select * from public.sharewick_funding_rounds where company_id = p_company_id;
  elsif p_company_id = any (app.my_companies('ownership')) then
    for v_round in select * from public.sharewick_funding_rounds where company_id = p_company_id loop
      v_round.notes := (
        select string_agg(line, e'\n') from regexp_split_to_table(v_round.notes, '\r?\n') line
        where line ~* '^(Round type:\s*(convertible|priced)|Currency:\s*[a-z]{3})\s*$');
      return next v_round;
    end loop;
  end if;
end $$;

select app.offer('public.sharewick_rounds(uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

-- What a grant was measured with is no change of the grant.
drop trigger log_changed on public.sharewick_option_grants;
create trigger log_changed after update or delete on public.sharewick_option_grants
  for each row execute function app.log_changed('grant', 'recipient_name', '{measured_with}');

create trigger note_event after insert or update or delete on public.sharewick_vesting_events
  for each row execute function app.note_vesting_event();
update public.sharewick_option_grants set early_vests = app.early_vests(id)
where id in (select grant_id from public.sharewick_vesting_events);

-- Investors and employees read both through functions that leave the notes out.
drop policy read on public.sharewick_shareholders;
drop policy read_own on public.sharewick_shareholders;
drop policy read on public.sharewick_funding_rounds;
create policy read on public.sharewick_shareholders for select to authenticated
  using (company_id = any ((select app.my_companies('records'))::uuid[]));
create policy read on public.sharewick_funding_rounds for select to authenticated
  using (company_id = any ((select app.my_companies('records'))::uuid[]));

create trigger keep_on_record before delete on public.sharewick_shareholders
  for each row execute function app.keep_holder_on_record();

create trigger settle_consent before insert or update on public.sharewick_board_consents
  for each row execute function app.settle_consent();
create index on public.sharewick_board_consents using gin (signers jsonb_path_ops);
create trigger follow_consent after update of status on public.inkseal_signers for each row
  when (old.status is distinct from new.status and new.status in ('signed', 'completed'))
  execute function app.note_consent_signature();
