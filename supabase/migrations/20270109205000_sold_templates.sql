-- What is paid for is had, or the money goes back.

-- The address to which the payment page of a sale leads back.
alter table public.patternly_purchases add column way_back text;

-- A pair of parties can be decided about anew, once one of them has another name or part.
drop index public.juriva_conflicts_least_greatest_idx;
create unique index on public.juriva_conflicts (least(party_id, other_id), greatest(party_id, other_id)) where resolved_at is null and waived_at is null;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function begin_patternly_purchase(uuid,uuid,uuid);

create or replace function public.juriva_note_conflicts(p_workspace_id uuid, p_checked jsonb, p_found jsonb) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_checked uuid[];
  v_count int := 0;
  v record;
  v_conflict public.juriva_conflicts;
begin
  with seen as (select * from jsonb_populate_recordset(null::public.juriva_parties, p_checked)), done as (
    update public.juriva_parties p set checked_at = now() from seen s
    where p.id = s.id and p.workspace_id = p_workspace_id and (p.name, p.company, p.email, p.role) is not distinct from (s.name, s.company, s.email, s.role)
    returning p.id)
  select coalesce(array_agg(id), '{}') into v_checked from done;
  delete from public.juriva_conflicts where party_id = any (v_checked) and resolved_at is null and waived_at is null;
  for v in
    select a.id as party_id, b.id as other_id, a.name as entity_a, b.name as entity_b, a.role as role_a, b.role as role_b, a.matter_id,
      b.matter_id as other_matter_id, f.severity, left(f.reason, 2000) as reason, m.responsible_id, m.created_by
    from jsonb_to_recordset(p_found) f (party_id uuid, other_id uuid, severity text, reason text)
    join public.juriva_parties a on a.id = f.party_id join public.juriva_parties b on b.id = f.other_id join public.juriva_matters m on m.id = a.matter_id
    where a.id = any (v_checked) and a.workspace_id = p_workspace_id and b.workspace_id = p_workspace_id and a.matter_id <> b.matter_id
  loop
    continue when exists (
      select from public.juriva_conflicts c where (resolved_at is not null or waived_at is not null) and (
        (party_id, other_id, entity_a, entity_b, role_a, role_b) = (v.party_id, v.other_id, v.entity_a, v.entity_b, v.role_a, v.role_b)
        or (party_id, other_id, entity_a, entity_b, role_a, role_b) = (v.other_id, v.party_id, v.entity_b, v.entity_a, v.role_b, v.role_a)));
    insert into public.juriva_conflicts (workspace_id, party_id, other_id, matter_id, other_matter_id, entity_a, entity_b, role_a, role_b, severity, reason)
    values (p_workspace_id, v.party_id, v.other_id, v.matter_id, v.other_matter_id, v.entity_a, v.entity_b, v.role_a, v.role_b, v.severity, v.reason)
    on conflict (least(party_id, other_id), greatest(party_id, other_id)) where resolved_at is null and waived_at is null do nothing returning * into v_conflict;
    continue when v_conflict.id is null;
    v_count := v_count + 1;
    perform app.happened(v_conflict, 'found', array[app.juriva_first_here(p_workspace_id, v.responsible_id, v.created_by)], jsonb_build_object(
      'by', 'The conflict check', 'severity', 'warning', 'notice', format('%s may be in conflict with %s', v.entity_a, v.entity_b), 'message', v.reason));
    v_conflict := null;
  end loop;
  return v_count;
end $$;

select app.offer('public.juriva_note_conflicts(uuid,jsonb,jsonb)', 'service_role');

create or replace function public.juriva_remind() returns void language plpgsql security definer set search_path = '' as $$
declare
  v public.juriva_events;
  v_matter public.juriva_matters;
begin
  for v in select * from public.juriva_events where remind_at <= now() order by remind_at limit 500 for update skip locked loop
    select * into v_matter from public.juriva_matters where id = v.matter_id;
    -- What ended while nothing ran is told as missed, and not as still to come.
    if v_matter.id is null or v_matter.status <> 'closed' then
      perform app.notify(v, 'due', array[app.juriva_first_here(v.workspace_id, v.owner_id, v_matter.responsible_id, v.created_by)], jsonb_build_object(
        'severity', case when v.is_urgent or v.starts_on <= (now() at time zone v.zone)::date then 'critical' else 'warning' end,
        'notice', case when v.due_at <= now() then format('“%s” was due on %s', v.title, app.written_day(v.starts_on))
          else format('“%s” is on %s%s', v.title, app.written_day(v.starts_on), coalesce(to_char(v.start_time, '" at "HH24:MI'), '')) end,
        'message', concat_ws(' · ', v_matter.matter_number, v_matter.title, v.location)));
    end if;
    -- The next one is worked out with each change.
    update public.juriva_events set remind_at = null where id = v.id;
  end loop;
  perform app.wake_work('juriva-remind', (select min(remind_at) from public.juriva_events));
end $$;

select app.offer('public.juriva_remind()', 'service_role');

create or replace function app.juriva_first_here(p_workspace_id uuid, variadic p_users uuid[]) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_claims constant text := coalesce(current_setting('request.jwt.claims', true), '');
  v_user_id uuid;
begin
  for v_user_id in
    select user_id from public.workspace_members where workspace_id = p_workspace_id and (user_id = any (p_users) or role = 'owner')
    order by array_position(p_users, user_id), created_at
  loop
    -- The rule that holds on the page, asked for each of them.
    perform set_config('request.jwt.claims', jsonb_build_object('sub', v_user_id, 'role', 'authenticated')::text, true);
    exit when p_workspace_id = any (app.my_agreement_workspaces());
  end loop;
  perform set_config('request.jwt.claims', v_claims, true);
  return v_user_id;
end $$;

create or replace function app.juriva_add_message(p_thread public.juriva_threads, p_message jsonb) returns public.juriva_messages
language plpgsql security definer set search_path = '' as $$
declare
  v public.juriva_messages;
  v_people uuid[];
begin
  insert into public.juriva_messages (workspace_id, thread_id, sender_id, sender_name, sender_email, body, earlier, files, mail_id)
  values (p_thread.workspace_id, p_thread.id, (p_message ->> 'sender_id')::uuid, left(coalesce(p_message ->> 'sender_name', 'Unknown'), 300),
    left(p_message ->> 'sender_email', 320), left(coalesce(nullif(trim(p_message ->> 'body', E' \r\n\t'), ''), '(no text)'), 100000),
    left(nullif(p_message ->> 'earlier', ''), 100000), app.list(p_message -> 'files'), left(nullif(p_message ->> 'mail_id', ''), 500))
  on conflict (thread_id, mail_id) do nothing returning * into v;
  if v.id is null then return v; end if;
  update public.juriva_threads set last_message = left(v.body, 300), last_at = v.created_at, last_by = v.sender_id where id = p_thread.id;
  select array_agg(user_id) into v_people from (
    select unnest(p_thread.participants || p_thread.created_by) as user_id union select unnest(app.people_named(p_thread.workspace_id, v.body))) p;
  -- Where nobody of them is left, whoever runs the workspace answers.
  if v.sender_id is null then v_people := v_people || app.juriva_first_here(p_thread.workspace_id, variadic v_people); end if;
  perform app.notify(p_thread, 'message', v_people, jsonb_build_object('notice', format('%s wrote: %s', v.sender_name, p_thread.subject), 'message', left(v.body, 300)));
  return v;
end $$;

create or replace function app.juriva_told(p_events jsonb) returns void language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_message public.juriva_messages;
  v_thread public.juriva_threads;
begin
  for v in select e ->> 'event' as event, (e ->> 'id')::uuid as id, e from jsonb_array_elements(p_events) e loop
    select * into v_message from public.juriva_messages where letter_id = v.id;
    continue when v_message.id is null;
    select * into v_thread from public.juriva_threads where id = v_message.thread_id for update;
    if v.event = 'replied' then
      update public.juriva_messages set delivery = 'sent', delivery_error = null where id = v_message.id and delivery = 'uncertain';
      perform app.juriva_add_message(v_thread, jsonb_build_object('sender_name', coalesce(nullif(v.e ->> 'name', ''), v.e ->> 'from', v_thread.recipient_name),
        'sender_email', v.e -> 'from', 'body', v.e -> 'text', 'earlier', v.e -> 'earlier', 'files', v.e -> 'files', 'mail_id', v.e -> 'message_id'));
    elsif v.event in ('sent', 'held', 'failed', 'uncertain', 'dropped', 'bounced') then
      update public.juriva_messages set delivery = v.event, delivery_error = left(v.e ->> 'error', 1000) where id = v_message.id;
      if v.event in ('failed', 'uncertain', 'dropped', 'bounced') then
        perform app.notify(v_thread, 'failed', array[app.juriva_first_here(v_thread.workspace_id, v_message.sender_id)], jsonb_build_object('severity', 'warning',
          'notice', format(case v.event when 'uncertain' then 'A letter to %s may not have arrived' else 'A letter to %s did not arrive' end, v_thread.recipient_email),
          'message', coalesce(v.e ->> 'error', v_thread.subject)));
      end if;
    end if;
  end loop;
end $$;

create or replace function app.juriva_act(p_record_id uuid, p_action text, p_settings jsonb, p_details jsonb) returns void
language plpgsql set search_path = '' as $$
declare
  v public.juriva_matters;
  v_known jsonb;
begin
  select * into v from public.juriva_matters where id = p_record_id;
  v_known := to_jsonb(v) || p_details;
  case p_action
    when 'set_status' then perform app.change_by_rule('public.juriva_matters', p_record_id, jsonb_build_object('status', p_settings ->> 'status'));
    when 'send_notification' then
      perform app.notify(v, 'rule', array[app.juriva_first_here(v.workspace_id, v.responsible_id, v.created_by)],
        jsonb_build_object('notice', app.filled(p_settings ->> 'message', v_known)));
    when 'add_deadline', 'add_milestone' then
      insert into public.juriva_events (workspace_id, matter_id, event_type, title, starts_on, owner_id, for_client)
      values (v.workspace_id, v.id, case p_action when 'add_deadline' then 'deadline' else 'milestone' end, app.filled(p_settings ->> 'title', v_known),
        app.workspace_day(v.workspace_id) + app.whole(p_settings ->> 'days'), v.responsible_id, p_action = 'add_milestone');
    else raise exception 'Nobody knows the action “%” here.', p_action;
  end case;
end $$;

create or replace function app.patternly_keep_sold() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if old.is_published then
    raise exception '“%” is in the marketplace. An admin takes it off there before it is deleted.', old.title using errcode = 'PT409', detail = 'published';
  elsif exists (select from public.patternly_purchases where template_id = old.id and status in ('paid', 'refunding')) then
    raise exception '“%” was sold, and whoever bought it may install it again. So it stays.', old.title using errcode = 'PT409', detail = 'sold';
  end if;
  return old;
end $$;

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
    v := jsonb_populate_record(v, (to_jsonb(v_listing) - '{template_id,workspace_id}'::text[]));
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

create or replace function public.begin_patternly_purchase(p_template_id uuid, p_workspace_id uuid, p_buyer_id uuid, p_way_back text)
returns public.patternly_purchases
language plpgsql security definer set search_path = '' as $$
declare
  v_listing public.patternly_listings;
  v_price public.patternly_template_pricing;
  v_account public.patternly_payment_accounts;
  v public.patternly_purchases;
begin
  select * into v_listing from public.patternly_listings where template_id = p_template_id;
  select * into v_price from public.patternly_template_pricing where template_id = p_template_id for share;
  select * into v_account from public.patternly_payment_accounts where workspace_id = v_price.workspace_id;
  if v_listing.template_id is null or v_price.is_active is not true or v_price.price_minor = 0 then
    raise exception 'This template isn’t for sale.' using errcode = 'PT409', detail = 'not_for_sale';
  elsif v_price.workspace_id = p_workspace_id then
    raise exception 'This template is your own.' using errcode = 'PT409', detail = 'own';
  elsif v_account.charges_enabled is not true then
    raise exception 'Its seller can’t be paid at the moment.' using errcode = 'PT409', detail = 'account';
  elsif exists (select from public.patternly_purchases
    where template_id = p_template_id and workspace_id = p_workspace_id and status in ('paid', 'refunding'))
  then
    raise exception 'Your workspace has this template already.' using errcode = 'PT409', detail = 'bought';
  end if;
  perform pg_advisory_xact_lock(hashtextextended(p_template_id::text || p_workspace_id, 0));
  select * into v from public.patternly_purchases
  where template_id = p_template_id and workspace_id = p_workspace_id and buyer_id = p_buyer_id and status = 'open' and way_back = p_way_back
    and price_minor = v_price.price_minor and currency = v_price.currency and created_at > now() - interval '20 hours'
  order by created_at desc limit 1;
  if v.id is null then
    insert into public.patternly_purchases
      (template_id, template_title, seller_workspace_id, workspace_id, buyer_id, way_back, price_minor, currency, royalty_minor)
    values (p_template_id, v_listing.title, v_price.workspace_id, p_workspace_id, p_buyer_id, p_way_back, v_price.price_minor, v_price.currency,
      v_price.price_minor::bigint * v_price.royalty_percent / 100)
    returning * into v;
    perform app.patternly_plan_payments();
  end if;
  return v;
end $$;

select app.offer('public.begin_patternly_purchase(uuid,uuid,uuid,text)', 'service_role');

create or replace function public.settle_patternly_purchase(p_id uuid, p_facts jsonb) returns text language plpgsql security definer set search_path = '' as $$
declare
  v public.patternly_purchases;
  v_returned int := coalesce((p_facts ->> 'returned')::int, 0);
  v_is_vain boolean;
  v_copies uuid[];
  v_template public.patternly_templates;
begin
  select * into v from public.patternly_purchases where id = p_id for update;
  if v.id is null then return null; end if;
  if p_facts ->> 'state' = 'ended' and v.status = 'open' then
    update public.patternly_purchases set status = 'ended' where id = v.id;
  end if;
  if p_facts ->> 'state' is distinct from 'paid' then return null; end if;
  if (p_facts ->> 'amount')::int <> v.price_minor or upper(p_facts ->> 'currency') <> v.currency then
    raise exception 'The payment for % is % %, and % % was asked for.', v.id, p_facts ->> 'amount', p_facts ->> 'currency', v.price_minor, v.currency;
  end if;

  if v.status in ('open', 'ended') then
    perform pg_advisory_xact_lock(hashtextextended(v.template_id::text || v.workspace_id, 0));
    v_is_vain := not exists (select from public.patternly_listings where template_id = v.template_id) or exists (select from public.patternly_purchases
      where template_id = v.template_id and workspace_id = v.workspace_id and status in ('paid', 'refunding'));
    update public.patternly_purchases set status = case when v_is_vain then 'refunded' else 'paid' end, paid_at = now(),
      payment_id = p_facts ->> 'payment', charge_id = p_facts ->> 'charge', refunded_at = case when v_is_vain then now() end
    where id = v.id returning * into v;
    if v_is_vain then return case when v_returned < v.price_minor then 'refund' end; end if;
    if v.seller_workspace_id is not null then
      insert into public.patternly_earnings (purchase_id, workspace_id, currency, gross_minor, royalty_minor)
      values (v.id, v.seller_workspace_id, v.currency, v.price_minor, v.royalty_minor) on conflict do nothing;
      select * into v_template from public.patternly_templates where id = v.template_id;
      perform app.notify(v_template, 'sold', array(
        select user_id from public.workspace_members where workspace_id = v.seller_workspace_id and role in ('owner', 'admin')),
        jsonb_build_object('notice', format('“%s” was sold', v_template.title), 'place', 'templates/insights/earnings'));
    end if;
  end if;

  -- The seller's part goes back with the buyer's money.
  update public.patternly_purchases set returned_minor = greatest(returned_minor, v_returned) where id = v.id returning * into v;
  update public.patternly_earnings set reversed_minor = case
      when v.status in ('refunding', 'refunded') or coalesce((p_facts ->> 'disputed')::boolean, false) then royalty_minor
    else least(royalty_minor, ceil(royalty_minor::numeric * v.returned_minor / v.price_minor)::int) end
  where purchase_id = v.id;
  if v.returned_minor >= v.price_minor and v.status <> 'refunded' then
    update public.patternly_purchases set status = 'refunded', refunded_at = now() where id = v.id;
    select array_agg(id) into v_copies from public.patternly_templates where purchase_id = v.id;
    delete from public.patternly_templates where id = any (v_copies);
  end if;
  return case when v.status in ('refunding', 'refunded') and v.returned_minor < v.price_minor then 'refund' end;
end $$;

select app.offer('public.settle_patternly_purchase(uuid,jsonb)', 'service_role');

create or replace function public.resume_patternly_payments() returns void language plpgsql security definer set search_path = '' as $$
begin
  perform public.wake_patternly_sale(id) from public.patternly_purchases
  where status in ('open', 'refunding') and session_id is not null and created_at < now() - interval '20 hours';
  perform app.wake_work('patternly-payout', now(), jsonb_build_object('payout_id', id, 'lane', id)) from public.patternly_payouts
  where status = 'processing' and created_at < now() - interval '20 hours';
end $$;

select app.offer('public.resume_patternly_payments()', 'service_role');

create or replace function app.patternly_plan_payments() returns void language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.patternly_purchases where session_id is not null or created_at > now() - interval '2 days') then
    perform app.wake_work('patternly-payments', now() + interval '1 day');
  end if;
end $$;

create or replace function app.patternly_follow_field() returns trigger language plpgsql security definer set search_path = '' as $$
declare v constant public.patternly_variables_registry := case tg_op when 'DELETE' then old else new end;
begin
  update public.patternly_templates t set revision = revision + 1,
    writers = case when auth.uid() = any (writers) then writers else writers || auth.uid() end
  where workspace_id = v.workspace_id and (v.template_id is null or id = v.template_id) and variables_schema -> 'keys' ? v.key
    and (is_approved or exists (select from public.patternly_template_approvals where template_id = t.id and status in ('pending', 'waiting')));
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger keep_sold before delete on public.patternly_templates for each row
  when (current_user = 'authenticated') execute function app.patternly_keep_sold();
create trigger followed_by_templates after insert or delete on public.patternly_variables_registry for each row
  when (current_user = 'authenticated') execute function app.patternly_follow_field();
create trigger changed_in_templates after update on public.patternly_variables_registry for each row
  when (current_user = 'authenticated' and (new.key, new.variable_type, new.default_value, new.is_active)
    is distinct from (old.key, old.variable_type, old.default_value, old.is_active)) execute function app.patternly_follow_field();
