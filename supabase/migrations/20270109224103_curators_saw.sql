-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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
set check_function_bodies = on;
-- End of the functions.
