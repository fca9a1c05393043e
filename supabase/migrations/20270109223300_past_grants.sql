-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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
  ), all_grants as (
    select * from public.sharewick_option_grants
    where company_id = p_company_id and (lower(trim(recipient_email)) = p_email or shareholder_id in (select id from holders))
  ), grants as (
    select * from all_grants where archived_at is null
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
    -- A last day that is still to come is for HR to tell.
    'grants', (select coalesce(jsonb_agg(to_jsonb(g) || case when g.termination_date >= current_date then '{"termination_date": null}'::jsonb else '{}' end
      order by g.grant_date desc, g.id), '[]') from grants g),
    -- What was exercised stays taxed as it was, also once its grant is put away.
    'past_grants', (select coalesce(jsonb_agg(to_jsonb(g)), '[]') from all_grants g where archived_at is not null and shares_exercised > 0),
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
set check_function_bodies = on;
-- End of the functions.
