-- The marketplace shows what curators saw: the version that was submitted, with its title and cover.

create or replace function app.is_curator() returns boolean language sql stable security definer set search_path = '' as $$
  select exists (select from public.patternly_curators where user_id = auth.uid()) or public.is_super_admin()
$$;

create or replace function public.is_template_curator() returns boolean language sql stable security definer set search_path = '' as $$
  select app.is_curator()
$$;
select app.offer('public.is_template_curator()', 'authenticated');

-- Only admins price a template, and only with an account that can be paid.
create or replace function public.set_patternly_price(p_template_id uuid, p_price_minor int, p_currency text default 'USD', p_is_active boolean default true)
returns void language plpgsql security definer set search_path = '' as $$
declare
  v public.patternly_templates;
  v_account public.patternly_payment_accounts;
begin
  select * into v from public.patternly_templates where id = p_template_id and workspace_id = any (app.my_workspaces('admin'));
  if v.id is null then raise exception 'Only an admin sets the price of a template.' using errcode = '42501'; end if;
  if v.purchase_id is not null then raise exception 'What was bought can’t be sold on.' using errcode = '42501'; end if;
  if p_price_minor > 0 then
    select * into v_account from public.patternly_payment_accounts where workspace_id = v.workspace_id;
    if v_account.charges_enabled is not true or v_account.payouts_enabled is not true then
      raise exception 'Connect the account that is to be paid before you set a price.' using errcode = 'PT409', detail = 'account';
    elsif p_currency <> all (v_account.currencies) then
      raise exception 'Templates can be sold in %.', array_to_string(v_account.currencies, ', ') using errcode = 'PT422', detail = 'currency';
    elsif p_price_minor < 100 then raise exception 'A price is at least 1.00.' using errcode = 'PT422', detail = 'price'; end if;
  end if;
  insert into public.patternly_template_pricing as t (template_id, workspace_id, pricing_model, price_minor, currency, is_active)
  values (v.id, v.workspace_id, case when p_price_minor > 0 then 'one_time' else 'free' end, greatest(p_price_minor, 0), p_currency, p_is_active)
  on conflict (template_id) do update set pricing_model = excluded.pricing_model, price_minor = excluded.price_minor,
    currency = excluded.currency, is_active = excluded.is_active, updated_at = now();
end $$;
select app.offer('public.set_patternly_price(uuid,integer,text,boolean)', 'authenticated');

-- Submits a template as it stands; it is kept as a version first, unless the latest one says the same.
create or replace function public.submit_patternly_template(p_template_id uuid, p_notes text default null) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v public.patternly_templates;
  v_version_id uuid;
  v_price public.patternly_template_pricing;
  v_id uuid;
begin
  select * into v from public.patternly_templates where id = p_template_id and workspace_id = any (app.my_workspaces('admin')) for no key update;
  if v.id is null then raise exception 'Only an admin publishes templates.' using errcode = '42501'; end if;
  if v.purchase_id is not null then raise exception 'What was bought can’t be sold on.' using errcode = '42501'; end if;
  if v.variables_schema -> 'keys' = '[]' and jsonb_array_length(app.list(v.body_tiptap -> 'content')) = 0 then
    raise exception 'An empty template can’t be published.' using errcode = 'PT422';
  end if;
  select id into v_version_id from public.patternly_template_versions where template_id = v.id and version = v.version and revision = v.revision;
  v_version_id := coalesce(v_version_id, (app.patternly_keep_version(v.id, 'For the marketplace')).id);
  select * into v_price from public.patternly_template_pricing where template_id = v.id;
  update public.patternly_publish_requests set status = 'withdrawn' where template_id = v.id and status = 'pending';
  insert into public.patternly_publish_requests
    (template_id, workspace_id, version_id, requested_by, pricing_model, proposed_price_minor, currency, submission_notes, listing)
  values (v.id, v.workspace_id, v_version_id, auth.uid(), coalesce(v_price.pricing_model, 'free'), coalesce(v_price.price_minor, 0),
    coalesce(v_price.currency, 'USD'), nullif(trim(p_notes), ''), (
      select jsonb_object_agg(name, to_jsonb(v) -> name) from unnest(array['title', 'summary', 'description', 'cover_image_url', 'category_id',
        'primary_language', 'languages', 'jurisdiction_codes', 'tags', 'estimated_minutes', 'difficulty',
        -- Who signs stands in each document as well.
        'output_formats', 'signature_required', 'signature_party_keys', 'is_personal']) name)
      || jsonb_build_object('publisher', (select name from public.workspaces where id = v.workspace_id)))
  returning id into v_id;
  return v_id;
end $$;
select app.offer('public.submit_patternly_template(uuid,text)', 'authenticated');

-- What was submitted by mistake is taken back as long as no curator has decided.
create or replace function public.withdraw_patternly_request(p_template_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  update public.patternly_publish_requests set status = 'withdrawn'
  where template_id = p_template_id and status = 'pending' and workspace_id = any (app.my_workspaces('admin'));
  if not found then raise exception 'Nothing of this template waits for the curators any more.' using errcode = 'PT409', detail = 'decided'; end if;
end $$;
select app.offer('public.withdraw_patternly_request(uuid)', 'authenticated');

-- A curator lets a version in, or says why not. Nobody decides about what their own workspace submitted.
create or replace function public.decide_patternly_request(p_id uuid, p_decision text, p_notes text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.patternly_publish_requests;
  v_template public.patternly_templates;
begin
  if not app.is_curator() then raise exception 'Only curators decide what is published.' using errcode = '42501'; end if;
  if p_decision is null or p_decision <> all ('{approved,rejected}') then raise exception 'Approve or reject.' using errcode = 'PT422'; end if;
  select * into v from public.patternly_publish_requests where id = p_id for update;
  if v.status is distinct from 'pending' then
    raise exception 'This request no longer waits for a decision.' using errcode = 'PT409', detail = 'decided';
  elsif v.requested_by = auth.uid() or exists (
    select from public.workspace_members where workspace_id = v.workspace_id and user_id = auth.uid() and role <> 'guest')
  then
    raise exception 'Nobody decides about what their own workspace submitted.' using errcode = '42501', detail = 'own';
  end if;
  update public.patternly_publish_requests
  set status = p_decision, reviewer_notes = nullif(trim(p_notes), ''), reviewed_by = auth.uid(), reviewed_at = now() where id = v.id;
  insert into public.patternly_moderation_decisions (subject_type, subject_id, template_id, decision, notes, decided_by)
  values ('publish_request', v.id, v.template_id, p_decision, nullif(trim(p_notes), ''), auth.uid());
  if p_decision = 'approved' then
    insert into public.patternly_listings as l (template_id, workspace_id, version_id, title, summary, description, cover_image_url, category_id,
      primary_language, languages, jurisdiction_codes, tags, estimated_minutes, difficulty, publisher)
    select v.template_id, v.workspace_id, v.version_id, r.title, r.summary, r.description, r.cover_image_url, r.category_id, r.primary_language,
      r.languages, r.jurisdiction_codes, r.tags, r.estimated_minutes, r.difficulty, r.publisher
    from jsonb_populate_record(null::public.patternly_listings, v.listing) r
    on conflict (template_id) do update set version_id = excluded.version_id, title = excluded.title, summary = excluded.summary,
      description = excluded.description, cover_image_url = excluded.cover_image_url, category_id = excluded.category_id,
      primary_language = excluded.primary_language, languages = excluded.languages, jurisdiction_codes = excluded.jurisdiction_codes,
      tags = excluded.tags, estimated_minutes = excluded.estimated_minutes, difficulty = excluded.difficulty, publisher = excluded.publisher,
      published_at = now();
    update public.patternly_templates set is_published = true where id = v.template_id;
  end if;
  select * into v_template from public.patternly_templates where id = v.template_id;
  -- Who curates isn't a colleague, and stays unnamed.
  perform app.happened(v_template, case p_decision when 'approved' then 'published' else 'publishing_refused' end,
    array[v.requested_by], jsonb_strip_nulls(jsonb_build_object('by', 'The marketplace', 'message', nullif(trim(p_notes), ''),
      'notice', format(case p_decision when 'approved' then '“%s” is in the marketplace' else '“%s” was not published' end, v_template.title))));
end $$;
select app.offer('public.decide_patternly_request(uuid,text,text)', 'authenticated');

-- Takes a template off the marketplace: an admin of its workspace, or a curator. Whoever has it keeps it.
create or replace function public.withdraw_patternly_listing(p_template_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare v public.patternly_templates;
begin
  delete from public.patternly_listings where template_id = p_template_id and workspace_id is not null
    and (workspace_id = any (app.my_workspaces('admin')) or app.is_curator());
  if not found then raise exception 'Only an admin of its workspace takes a template off the marketplace.' using errcode = '42501'; end if;
  update public.patternly_templates set is_published = false where id = p_template_id returning * into v;
  if v.workspace_id = any (app.my_workspaces('admin')) then return; end if;
  insert into public.patternly_moderation_decisions (subject_type, subject_id, template_id, decision, decided_by)
  values ('listing', v.id, v.id, 'withdrawn', auth.uid());
  -- Whoever sells it would only wonder why nobody buys any more.
  perform app.happened(v, 'publishing_ended', array(
    select user_id from public.workspace_members where workspace_id = v.workspace_id and role in ('owner', 'admin')),
    jsonb_build_object('by', 'The marketplace', 'notice', format('“%s” was taken off the marketplace', v.title)));
end $$;
select app.offer('public.withdraw_patternly_listing(uuid)', 'authenticated');

-- An editor who deletes a template doesn't thereby take it off the marketplace, nor away from those who paid for it.
create or replace function app.patternly_keep_sold() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if old.is_published then
    raise exception '“%” is in the marketplace. An admin takes it off there before it is deleted.', old.title using errcode = 'PT409', detail = 'published';
  elsif exists (select from public.patternly_purchases where template_id = old.id and status in ('paid', 'refunding')) then
    raise exception '“%” was sold, and whoever bought it may install it again. So it stays.', old.title using errcode = 'PT409', detail = 'sold';
  end if;
  return old;
end $$;

create or replace function app.patternly_is_entitled(p_template_id uuid, p_workspace_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (select from public.patternly_template_pricing where template_id = p_template_id and price_minor > 0)
    or exists (select from public.patternly_purchases where template_id = p_template_id and workspace_id = p_workspace_id and status = 'paid')
$$;

-- The marketplace for a workspace: what fits the search, with prices, figures and what the workspace has of it already.
create or replace function public.patternly_market(
  p_workspace_id uuid, p_search text default '', p_category text default null, p_language text default null, p_jurisdiction text default null,
  p_order text default 'newest', p_limit int default 60, p_ids uuid[] default null
) returns table (
  template_id uuid, title text, summary text, cover_image_url text, category_id text, primary_language text, languages text[],
  jurisdiction_codes text[], tags text[], estimated_minutes int, difficulty text, publisher text, is_standard boolean, is_own boolean,
  published_at timestamptz, price_minor int, currency text, avg_rating numeric, rating_count int, install_count int, view_count int,
  is_bought boolean, trending_score int
) language sql stable security definer set search_path = '' as $$
  with found as (
    select l.*, coalesce(p.price_minor, 0) as price, coalesce(p.currency, 'USD') as currency, s.avg_rating, s.rating_count, s.install_count, s.view_count,
      case when p_order = 'trending' then
        (select count(*) from public.patternly_template_installs i where i.source_template_id = l.template_id and i.created_at > now() - interval '30 days') * 5
        + (select count(*) from public.patternly_template_views v where v.template_id = l.template_id and v.viewed_at > current_date - 30)
      else 0 end as trend
    from public.patternly_listings l
    left join public.patternly_template_pricing p on p.template_id = l.template_id
    left join public.patternly_marketplace_stats s on s.template_id = l.template_id
    where p_workspace_id = any (app.my_workspaces())
      and (coalesce(p.is_active, true) or l.workspace_id = p_workspace_id)
      and (p_ids is null or l.template_id = any (p_ids))
      and (trim(coalesce(p_search, '')) = '' or l.search_vector @@ websearch_to_tsquery('simple', p_search)
        or l.title ilike '%' || regexp_replace(trim(p_search), '([\\%_])', '\\\1', 'g') || '%')
      and (p_category is null or l.category_id = p_category)
      and (p_language is null or p_language = any (l.languages))
      and (p_jurisdiction is null or p_jurisdiction = any (l.jurisdiction_codes))
  )
  select f.template_id, f.title, f.summary, f.cover_image_url, f.category_id, f.primary_language, f.languages, f.jurisdiction_codes, f.tags,
    f.estimated_minutes, f.difficulty, f.publisher, f.workspace_id is null, f.workspace_id is not distinct from p_workspace_id, f.published_at,
    f.price, f.currency, coalesce(f.avg_rating, 0), coalesce(f.rating_count, 0), coalesce(f.install_count, 0), coalesce(f.view_count, 0),
    exists (select from public.patternly_purchases b where b.template_id = f.template_id and b.workspace_id = p_workspace_id and b.status = 'paid'),
    f.trend::int
  from found f
  order by case p_order when 'trending' then f.trend when 'rating' then coalesce(f.avg_rating, 0) * 100 when 'installs' then coalesce(f.install_count, 0) else 0 end desc,
    f.published_at desc, f.template_id
  limit least(greatest(p_limit, 1), 200)
$$;
select app.offer('public.patternly_market(uuid,text,text,text,text,text,integer,uuid[])', 'authenticated');

-- The text of a published template: all of it for those who have it or could have it for nothing, and its beginning for the others.
create or replace function public.read_patternly_listing(p_template_id uuid, p_workspace_id uuid) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_listing public.patternly_listings;
  v_body jsonb;
  v_blocks jsonb;
  v_is_whole boolean;
begin
  select * into v_listing from public.patternly_listings where template_id = p_template_id;
  if v_listing.template_id is null or not p_workspace_id = any (app.my_workspaces()) then return null; end if;
  select coalesce((select body_tiptap from public.patternly_template_versions where id = v_listing.version_id),
    (select body_tiptap from public.patternly_templates where id = p_template_id)) into v_body;
  v_blocks := app.list(v_body -> 'content');
  v_is_whole := app.patternly_is_entitled(p_template_id, p_workspace_id) or v_listing.workspace_id = p_workspace_id or app.is_curator();
  if not v_is_whole then
    -- A third of the words at most: a short template would be all there, and so would one that is a single table.
    select coalesce(jsonb_agg(b order by n), '[]') into v_blocks from (
      select b, n, sum(length(b::text)) over (order by n) as until, sum(length(b::text)) over () as whole
      from jsonb_array_elements(v_blocks) with ordinality e (b, n)) s
    where n <= least(greatest(jsonb_array_length(v_blocks) / 6, 2), 10) and until * 3 <= whole;
  end if;
  if v_listing.workspace_id is distinct from p_workspace_id then
    insert into public.patternly_template_views (template_id, viewed_at, user_id) values (p_template_id, current_date, auth.uid()) on conflict do nothing;
  end if;
  return jsonb_build_object('description', v_listing.description, 'body', jsonb_build_object('type', 'doc', 'content', v_blocks), 'is_whole', v_is_whole,
    'own_rating', (select rating from public.patternly_template_ratings where template_id = p_template_id and user_id = auth.uid()));
end $$;
select app.offer('public.read_patternly_listing(uuid,uuid)', 'authenticated');

-- A copy for a workspace: of its own template, of a standard one, or of a published one as its curators saw it. The fields that were added
-- for it come along, and belong to the copy alone.
create or replace function public.copy_patternly_template(p_source_id uuid, p_workspace_id uuid) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v public.patternly_templates;
  v_listing public.patternly_listings;
  v_version public.patternly_template_versions;
  v_writers uuid[] := '{}';
  v_purchase_id uuid;
  v_copy_id uuid;
begin
  if not p_workspace_id = any (app.my_workspaces('editor')) then
    raise exception 'Only editors add templates to a workspace.' using errcode = '42501';
  end if;
  select * into v from public.patternly_templates where id = p_source_id;
  select * into v_listing from public.patternly_listings where template_id = p_source_id;
  if v.workspace_id = p_workspace_id then
    v_purchase_id := v.purchase_id;
    -- Who wrote the original doesn't approve the copy either.
    v_writers := v.writers;
    v_version.body_tiptap := v.body_tiptap;
    v_version.variables := app.patternly_own_variables(v);
  elsif v.is_standard then v_version.body_tiptap := v.body_tiptap;
  else
    -- Nobody takes the money back while it is installed.
    select id into v_purchase_id from public.patternly_purchases
    where template_id = v.id and workspace_id = p_workspace_id and status = 'paid' for key share;
    -- What was bought can be installed after it left the marketplace, as it stood there last.
    if v_listing.template_id is null and v_purchase_id is not null then
      select l.* into v_listing from public.patternly_publish_requests r
      cross join lateral jsonb_populate_record(null::public.patternly_listings, r.listing || jsonb_build_object('template_id', r.template_id,
        'workspace_id', r.workspace_id, 'version_id', r.version_id)) l
      where r.template_id = v.id and r.status = 'approved' order by r.reviewed_at desc limit 1;
    end if;
    if v_listing.template_id is null then
      raise exception 'This template isn’t there any more.' using errcode = '42501';
    elsif v_purchase_id is null and not app.patternly_is_entitled(v.id, p_workspace_id) then
      raise exception 'Buy this template before you install it.' using errcode = '42501', detail = 'unpaid';
    end if;
    select * into v_version from public.patternly_template_versions where id = v_listing.version_id;
    v := jsonb_populate_record(v, to_jsonb(v_listing) - '{template_id,workspace_id}'::text[] || coalesce((
      select listing from public.patternly_publish_requests
      where template_id = v.id and version_id = v_listing.version_id and status = 'approved' order by reviewed_at desc limit 1), '{}'));
  end if;
  insert into public.patternly_templates (workspace_id, slug, title, description, summary, category_id, jurisdiction_codes, languages, primary_language,
    body_tiptap, output_formats, signature_required, signature_party_keys, is_personal, tags, cover_image_url, estimated_minutes, difficulty,
    parent_template_id, purchase_id, writers, created_by)
  values (p_workspace_id, left(regexp_replace(lower(v.slug), '\s+', '-', 'g'), 150) || '-copy-' || to_hex((extract(epoch from clock_timestamp()) * 1000)::bigint),
    -- The title stands on what is made of it, so a copy says that it is one only beside the original.
    case when exists (select from public.patternly_templates where workspace_id = p_workspace_id and title = v.title)
      then left(v.title, 290) || ' (Copy)' else v.title end, v.description, v.summary, v.category_id, v.jurisdiction_codes, v.languages, v.primary_language, v_version.body_tiptap,
    v.output_formats, v.signature_required, v.signature_party_keys, v.is_personal, v.tags, v.cover_image_url, v.estimated_minutes, v.difficulty,
    v.id, v_purchase_id, v_writers, auth.uid())
  returning id into v_copy_id;
  insert into public.patternly_variables_registry
    (workspace_id, template_id, key, label, description, variable_type, validation, default_value, enum_options, category, created_by)
  select distinct on (r.key) p_workspace_id, v_copy_id, r.key, r.label, r.description, r.variable_type, r.validation, r.default_value, r.enum_options,
    coalesce(r.category, 'Own'), auth.uid()
  from jsonb_array_elements(app.list(v_version.variables)) with ordinality e (row, n)
  cross join lateral jsonb_populate_record(null::public.patternly_variables_registry, e.row) r
  order by r.key, n desc;
  if v_listing.template_id is not null and v_listing.workspace_id is distinct from p_workspace_id then
    insert into public.patternly_template_installs (source_template_id, installed_template_id, workspace_id, installed_by)
    values (p_source_id, v_copy_id, p_workspace_id, auth.uid());
  end if;
  return v_copy_id;
end $$;
select app.offer('public.copy_patternly_template(uuid,uuid)', 'authenticated');

-- Ratings, installs and views of a template, added up whenever one of them changes.
create or replace function app.patternly_count() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_id constant uuid := coalesce(to_jsonb(new) ->> 'template_id', to_jsonb(new) ->> 'source_template_id', to_jsonb(old) ->> 'template_id')::uuid;
begin
  insert into public.patternly_marketplace_stats as s (template_id, avg_rating, rating_count, install_count, view_count)
  select v_id, coalesce(avg(rating), 0), count(rating),
    (select count(*) from public.patternly_template_installs where source_template_id = v_id),
    (select count(*) from public.patternly_template_views where template_id = v_id)
  from public.patternly_template_ratings where template_id = v_id
  having exists (select from public.patternly_listings where template_id = v_id)
  on conflict (template_id) do update set avg_rating = excluded.avg_rating, rating_count = excluded.rating_count,
    install_count = excluded.install_count, view_count = excluded.view_count;
  return null;
end $$;

-- Where a template comes from and what became of it: ids, titles and marks of those that the caller may see, and never a text.
create or replace function public.patternly_lineage(p_template_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  with recursive own as materialized (select app.my_workspaces() as mine), seen as not materialized (
    -- Of others, the title that curators saw.
    select id, case when t.workspace_id = any ((select mine from own)::uuid[]) or is_standard then t.title else l.title end as title, parent_template_id,
      is_published, is_standard, t.created_at
    from public.patternly_templates t left join public.patternly_listings l on l.template_id = t.id
    where t.workspace_id = any ((select mine from own)::uuid[]) or is_standard or l.template_id is not null
  ), up as (
    select s.*, 0 as step, array[s.id] as path from seen s where id = p_template_id
    union all
    select s.*, u.step + 1, u.path || s.id from up u join seen s on s.id = u.parent_template_id where u.step < 49 and s.id <> all (u.path)
  ), down as (
    select s.*, 0 as step, array[s.id] as path from seen s where id = p_template_id
    union all
    select s.*, d.step + 1, d.path || s.id from down d join seen s on s.parent_template_id = d.id where d.step < 5 and s.id <> all (d.path)
  )
  select jsonb_build_object(
    'ancestors', (select coalesce(jsonb_agg(to_jsonb(u) - '{step,path}'::text[] order by step desc), '[]') from up u where step > 0),
    'descendants', (select coalesce(jsonb_agg(to_jsonb(d) - '{step,path}'::text[] order by step, created_at, id), '[]') from (
      select * from down where step > 0 order by step, created_at, id limit 150) d))
  where exists (select from up)
$$;
select app.offer('public.patternly_lineage(uuid)', 'authenticated');

-- How often others looked at a workspace's own template, day by day up to today.
create or replace function public.patternly_view_series(p_template_id uuid, p_days int default 30) returns table (date date, views int)
language sql stable security definer set search_path = '' as $$
  with today as (select (now() at time zone 'UTC')::date as day)
  select d::date, (select count(*)::int from public.patternly_template_views where template_id = p_template_id and viewed_at = d::date)
  from today cross join generate_series(day - (least(greatest(p_days, 1), 366) - 1), day, interval '1 day') d
  where exists (select from public.patternly_templates where id = p_template_id and workspace_id = any (app.my_workspaces())) order by 1
$$;
select app.offer('public.patternly_view_series(uuid,integer)', 'authenticated');

-- What people reported, the open ones first, each with what it was called where they saw it. Also of what left the marketplace since.
create or replace function public.patternly_reports() returns jsonb language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(to_jsonb(r) || jsonb_build_object('title', coalesce(l.title, q.listing ->> 'title', ''),
    'publisher', coalesce(l.publisher, q.listing ->> 'publisher', ''), 'is_listed', l.template_id is not null)
    order by r.status = 'open' desc, r.created_at desc, r.id), '[]')
  from (select * from public.patternly_abuse_reports order by status = 'open' desc, created_at desc, id limit 200) r
  left join public.patternly_listings l using (template_id)
  left join lateral (select listing from public.patternly_publish_requests
    where template_id = r.template_id and status = 'approved' order by reviewed_at desc limit 1) q on true
  where app.is_curator()
$$;
select app.offer('public.patternly_reports()', 'authenticated');

-- A curator answers a report, or opens it again.
create or replace function public.resolve_patternly_report(p_id uuid, p_status text, p_notes text default null) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not app.is_curator() then raise exception 'Only curators answer reports.' using errcode = '42501'; end if;
  update public.patternly_abuse_reports set status = p_status, resolution_notes = nullif(trim(p_notes), ''),
    resolved_by = case when p_status <> 'open' then auth.uid() end, resolved_at = case when p_status <> 'open' then now() end
  where id = p_id;
end $$;
select app.offer('public.resolve_patternly_report(uuid,text,text)', 'authenticated');

-- What has to be bought. Row rules ask, and whoever may not see a price goes by it all the same.
create or replace function app.patternly_priced() returns table (template_id uuid) language sql stable security definer set search_path = '' as $$
  select template_id from public.patternly_template_pricing where price_minor > 0
$$;

-- What a curator decides about: the text as it was submitted, with the fields that come along.
create or replace function public.read_patternly_request(p_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('body', v.body_tiptap, 'variables', v.variables)
  from public.patternly_publish_requests r join public.patternly_template_versions v on v.id = r.version_id where r.id = p_id and app.is_curator()
$$;
select app.offer('public.read_patternly_request(uuid)', 'authenticated');
