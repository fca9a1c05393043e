-- The marketplace of templates: what curators let in, who installs and buys it, and whom that pays. And links by which people
-- without an account fill in a template.

-- Super administrators appoint them.
create table public.patternly_curators (
  user_id uuid primary key references auth.users (id) on delete cascade,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.patternly_curators (created_by) where created_by is not null;

create table public.patternly_template_pricing (
  template_id uuid primary key,
  workspace_id uuid not null,
  pricing_model text not null default 'free' check (pricing_model in ('free', 'one_time')),
  price_minor int not null default 0 check (price_minor between 0 and 100000000),
  -- With two decimals, all of them.
  currency text not null default 'USD' check (currency ~ '^[A-Z]{3}$'),
  royalty_percent int not null default 70 check (royalty_percent between 0 and 100),
  is_active boolean not null default true,
  updated_at timestamptz not null default now(),
  check ((pricing_model = 'free') = (price_minor = 0)),
  foreign key (template_id, workspace_id) references public.patternly_templates (id, workspace_id) on delete cascade
);
create index on public.patternly_template_pricing (workspace_id);

create table public.patternly_publish_requests (
  id uuid primary key default gen_random_uuid(),
  template_id uuid not null,
  workspace_id uuid not null,
  version_id uuid not null references public.patternly_template_versions (id) on delete cascade,
  requested_by uuid references auth.users (id) on delete set null,
  pricing_model text not null,
  proposed_price_minor int not null,
  currency text not null,
  submission_notes text check (length(submission_notes) <= 5000),
  -- What buyers will see: title, summary, cover and the like, as they were.
  listing jsonb not null,
  status text not null default 'pending' check (status in ('pending', 'approved', 'rejected', 'withdrawn')),
  reviewer_notes text check (length(reviewer_notes) <= 5000),
  reviewed_by uuid references auth.users (id) on delete set null,
  reviewed_at timestamptz,
  created_at timestamptz not null default now(),
  foreign key (template_id, workspace_id) references public.patternly_templates (id, workspace_id) on delete cascade
);
create unique index on public.patternly_publish_requests (template_id) where status = 'pending';
create index on public.patternly_publish_requests (status, created_at);
create index on public.patternly_publish_requests (workspace_id, created_at desc);
create index on public.patternly_publish_requests (version_id);
create index on public.patternly_publish_requests (requested_by) where requested_by is not null;
create index on public.patternly_publish_requests (reviewed_by) where reviewed_by is not null;

-- What the marketplace shows: the version that curators saw, without its text.
create table public.patternly_listings (
  template_id uuid primary key references public.patternly_templates (id) on delete cascade,
  -- None has a standard template.
  workspace_id uuid references public.workspaces (id) on delete cascade,
  version_id uuid references public.patternly_template_versions (id) on delete cascade,
  title text not null,
  summary text,
  description text,
  cover_image_url text,
  category_id text,
  primary_language text not null,
  languages text[] not null,
  jurisdiction_codes text[] not null,
  tags text[] not null,
  estimated_minutes int,
  difficulty text not null,
  publisher text not null default '',
  published_at timestamptz not null default now(),
  search_vector tsvector not null generated always as (
    to_tsvector('simple', title || ' ' || coalesce(summary, '') || ' ' || coalesce(description, ''))) stored
);
create index on public.patternly_listings using gin (search_vector);
create index on public.patternly_listings (workspace_id) where workspace_id is not null;
create index on public.patternly_listings (version_id) where version_id is not null;
create index on public.patternly_listings (published_at desc, template_id);

create table public.patternly_marketplace_stats (
  template_id uuid primary key references public.patternly_listings (template_id) on delete cascade,
  avg_rating numeric(3, 2) not null default 0,
  rating_count int not null default 0,
  install_count int not null default 0,
  view_count int not null default 0
);

create table public.patternly_template_ratings (
  template_id uuid not null references public.patternly_listings (template_id) on delete cascade,
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  rating int not null check (rating between 1 and 5),
  review text check (length(review) <= 2000),
  created_at timestamptz not null default now(),
  primary key (template_id, user_id)
);
create index on public.patternly_template_ratings (user_id);

create table public.patternly_template_installs (
  id uuid primary key default gen_random_uuid(),
  source_template_id uuid not null references public.patternly_templates (id) on delete cascade,
  installed_template_id uuid references public.patternly_templates (id) on delete set null,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  installed_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.patternly_template_installs (source_template_id, created_at);
create index on public.patternly_template_installs (installed_template_id) where installed_template_id is not null;
create index on public.patternly_template_installs (workspace_id);
create index on public.patternly_template_installs (installed_by) where installed_by is not null;

-- Everybody counts once a day.
create table public.patternly_template_views (
  template_id uuid not null references public.patternly_listings (template_id) on delete cascade,
  viewed_at date not null,
  user_id uuid not null references auth.users (id) on delete cascade,
  primary key (template_id, viewed_at, user_id)
);
create index on public.patternly_template_views (user_id);

create table public.patternly_abuse_reports (
  id uuid primary key default gen_random_uuid(),
  template_id uuid not null references public.patternly_listings (template_id) on delete cascade,
  reporter_user_id uuid default auth.uid() references auth.users (id) on delete set null,
  reporter_workspace_id uuid references public.workspaces (id) on delete set null,
  category text not null default 'spam' check (category in ('spam', 'misleading', 'copyright', 'harmful', 'other')),
  reason text not null check (trim(reason) <> '' and length(reason) <= 1000),
  details text check (length(details) <= 5000),
  status text not null default 'open' check (status in ('open', 'resolved', 'dismissed')),
  resolved_by uuid references auth.users (id) on delete set null,
  resolved_at timestamptz,
  resolution_notes text check (length(resolution_notes) <= 5000),
  created_at timestamptz not null default now()
);
create index on public.patternly_abuse_reports (status, created_at);
create index on public.patternly_abuse_reports (template_id);
create index on public.patternly_abuse_reports (reporter_user_id) where reporter_user_id is not null;
create index on public.patternly_abuse_reports (reporter_workspace_id) where reporter_workspace_id is not null;
create index on public.patternly_abuse_reports (resolved_by) where resolved_by is not null;

create table public.patternly_moderation_decisions (
  id uuid primary key default gen_random_uuid(),
  subject_type text not null,
  subject_id uuid not null,
  template_id uuid references public.patternly_templates (id) on delete set null,
  decision text not null,
  notes text,
  decided_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.patternly_moderation_decisions (subject_id);
create index on public.patternly_moderation_decisions (template_id) where template_id is not null;
create index on public.patternly_moderation_decisions (decided_by) where decided_by is not null;

create table public.patternly_collections (
  id uuid primary key default gen_random_uuid(),
  slug text not null unique check (slug ~ '^[a-z0-9-]{1,100}$'),
  title text not null check (trim(title) <> '' and length(title) <= 300),
  description text check (length(description) <= 2000),
  cover_image_url text check (cover_image_url ~ '^https://\S+$' and length(cover_image_url) <= 2000),
  is_featured boolean not null default false,
  display_order int not null default 0,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.patternly_collections (created_by) where created_by is not null;

create table public.patternly_collection_items (
  collection_id uuid not null references public.patternly_collections (id) on delete cascade,
  template_id uuid not null references public.patternly_listings (template_id) on delete cascade,
  display_order int not null default 0,
  primary key (collection_id, template_id)
);
create index on public.patternly_collection_items (template_id);

-- The account to which a workspace's royalties go.
create table public.patternly_payment_accounts (
  workspace_id uuid primary key references public.workspaces (id) on delete cascade,
  account_id text not null,
  charges_enabled boolean not null default false,
  payouts_enabled boolean not null default false,
  default_currency text,
  -- In which the platform can sell.
  currencies text[] not null default '{}',
  created_by uuid references auth.users (id) on delete set null,
  checked_at timestamptz not null default now()
);
create index on public.patternly_payment_accounts (created_by) where created_by is not null;

-- A sale from the first look at the payment page on. While it is "paid", the buying workspace may install the template.
create table public.patternly_purchases (
  id uuid primary key default gen_random_uuid(),
  template_id uuid references public.patternly_templates (id) on delete set null,
  template_title text not null,
  seller_workspace_id uuid references public.workspaces (id) on delete set null,
  -- A sale stays one when its buyer is gone.
  workspace_id uuid references public.workspaces (id) on delete set null,
  buyer_id uuid references auth.users (id) on delete set null,
  price_minor int not null check (price_minor > 0),
  currency text not null,
  royalty_minor int not null,
  status text not null default 'open' check (status in ('open', 'ended', 'paid', 'refunding', 'refunded')),
  session_id text unique,
  payment_id text,
  charge_id text,
  returned_minor int not null default 0,
  paid_at timestamptz,
  -- With the first document it is made use of, and stays bought.
  used_at timestamptz,
  refunded_at timestamptz,
  created_at timestamptz not null default now()
);
create unique index on public.patternly_purchases (workspace_id, template_id) where status in ('paid', 'refunding');
create index on public.patternly_purchases (workspace_id, created_at desc);
create index on public.patternly_purchases (template_id) where template_id is not null;
create index on public.patternly_purchases (seller_workspace_id) where seller_workspace_id is not null;
create index on public.patternly_purchases (buyer_id) where buyer_id is not null;
create index on public.patternly_purchases (payment_id) where payment_id is not null;

alter table public.patternly_templates add column purchase_id uuid references public.patternly_purchases (id) on delete set null;
create index on public.patternly_templates (purchase_id) where purchase_id is not null;

-- What a sale brings its seller. "reversed" went back to the buyer or is disputed, "transferred" has been paid out.
create table public.patternly_earnings (
  id uuid primary key default gen_random_uuid(),
  purchase_id uuid not null unique references public.patternly_purchases (id) on delete cascade,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  currency text not null,
  gross_minor int not null,
  royalty_minor int not null,
  reversed_minor int not null default 0 check (reversed_minor between 0 and royalty_minor),
  transferred_minor int not null default 0,
  payout_status text not null generated always as (case
    when royalty_minor - reversed_minor > transferred_minor then 'pending' when transferred_minor > 0 then 'paid' else 'reversed' end) stored,
  created_at timestamptz not null default now()
);
create index on public.patternly_earnings (workspace_id, currency);

create table public.patternly_payouts (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  currency text not null,
  total_minor int not null,
  status text not null default 'processing' check (status in ('processing', 'paid')),
  requested_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  paid_at timestamptz
);
create index on public.patternly_payouts (workspace_id, created_at desc);
create index on public.patternly_payouts (requested_by) where requested_by is not null;

-- What a payout takes of each sale. "sent" is transferred out of it; the rest makes up for others that went back after they were paid out.
create table public.patternly_payout_parts (
  id uuid primary key default gen_random_uuid(),
  payout_id uuid not null references public.patternly_payouts (id) on delete cascade,
  earning_id uuid not null references public.patternly_earnings (id) on delete cascade,
  amount_minor int not null,
  sent_minor int not null check (sent_minor >= 0),
  transfer_id text unique,
  unique (payout_id, earning_id)
);
create index on public.patternly_payout_parts (earning_id);

create table public.patternly_public_links (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null,
  template_id uuid not null,
  token text not null unique default replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', ''),
  title text check (length(title) <= 300),
  description text check (length(description) <= 2000),
  output_format text not null default 'pdf' check (output_format in ('pdf', 'docx', 'html')),
  collect_email boolean not null default true,
  require_password boolean not null generated always as (password_hash is not null) stored,
  password_hash text,
  max_uses int check (max_uses > 0),
  use_count int not null default 0,
  is_active boolean not null default true,
  expires_at timestamptz,
  brand_color text check (brand_color ~ '^#[0-9a-fA-F]{6}$'),
  brand_logo_url text check (brand_logo_url ~ '^https://\S+$' and length(brand_logo_url) <= 2000),
  thank_you_message text check (length(thank_you_message) <= 2000),
  notify_emails text[] not null default '{}' check (cardinality(notify_emails) <= 10),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  foreign key (template_id, workspace_id) references public.patternly_templates (id, workspace_id) on delete cascade
);
create index on public.patternly_public_links (workspace_id, created_at desc, id);
create index on public.patternly_public_links (template_id);
create index on public.patternly_public_links (created_by) where created_by is not null;

create table public.patternly_public_link_submissions (
  id uuid primary key default gen_random_uuid(),
  link_id uuid not null references public.patternly_public_links (id) on delete cascade,
  submitter_name text,
  submitter_email text,
  status text not null,
  error_message text,
  generated_document_id uuid references public.patternly_generated_documents (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.patternly_public_link_submissions (link_id, created_at desc);
create index on public.patternly_public_link_submissions (generated_document_id) where generated_document_id is not null;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.patternly_insights(p_workspace_id uuid, p_from date, p_to date) returns jsonb language sql stable set search_path = '' as $$
  with zone as materialized (select app.workspace_zone(p_workspace_id) as zone), made as materialized (
    select template_id, template_title, bulk_run_id, delivery_target, created_at, delivered_at,
      (created_at at time zone zone)::date as day, (delivered_at at time zone zone)::date as delivered_on
    from public.patternly_generated_documents, zone
    where workspace_id = p_workspace_id and created_at >= p_from::timestamp at time zone zone and created_at < (p_to + 1)::timestamp at time zone zone
  ), days as (
    select day, count(*) as made from made group by 1
  ), deliveries as (
    select delivered_on as day, count(*) as delivered from made where delivered_on is not null group by 1
  )
  select jsonb_build_object(
    'kpis', (select jsonb_build_object('documents', count(*), 'delivered', count(delivered_at), 'templates_used', count(distinct template_id),
      'from_lists', count(bulk_run_id)) from made),
    'days', (select jsonb_agg(jsonb_build_object('day', d::date, 'generated', coalesce(made, 0), 'delivered', coalesce(delivered, 0)) order by d)
      from generate_series(p_from, least(p_to, p_from + 366), interval '1 day') d
      left join days on days.day = d::date left join deliveries on deliveries.day = d::date),
    'templates', (select coalesce(jsonb_agg(to_jsonb(t) order by uses desc, template_title), '[]') from (
      select template_id, max(template_title) as template_title, count(*) as uses, count(delivered_at) as delivered, max(created_at) as last_used_at
      from made group by 1 order by 3 desc limit 50) t),
    'targets', (select coalesce(jsonb_agg(to_jsonb(t) order by count desc, target), '[]') from (
      select delivery_target as target, count(*) as count from made where delivery_target is not null group by 1) t))
$$;

select app.offer('public.patternly_insights(uuid,date,date)', 'authenticated');

create or replace function public.make_patternly_link(p_template_id uuid, p_link jsonb, p_password_hash text default null, p_id uuid default null) returns uuid
language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  insert into public.patternly_public_links (workspace_id, template_id, title, description, output_format, collect_email, password_hash, max_uses, expires_at,
    brand_color, brand_logo_url, thank_you_message, notify_emails, created_by)
  select t.workspace_id, t.id, r.title, r.description, coalesce(r.output_format, 'pdf'), coalesce(r.collect_email, true), p_password_hash, r.max_uses,
    r.expires_at, r.brand_color, r.brand_logo_url, r.thank_you_message, coalesce(r.notify_emails, '{}'), p_id
  from jsonb_populate_record(null::public.patternly_public_links, p_link) r join public.patternly_templates t on t.id = p_template_id
  returning id into v_id;
  return v_id;
end $$;

select app.offer('public.make_patternly_link(uuid,jsonb,text,uuid)', 'service_role');

create or replace function public.open_patternly_link(p_link_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select app.patternly_facts(t) || jsonb_build_object('notation', w.notation, 'workspace', w.name)
  from public.patternly_public_links l join public.patternly_templates t on t.id = l.template_id join public.workspaces w on w.id = l.workspace_id
  where l.id = p_link_id and l.is_active and coalesce(l.expires_at > now(), true) and coalesce(l.use_count < l.max_uses, true)
$$;

select app.offer('public.open_patternly_link(uuid)', 'service_role');

create or replace function public.use_patternly_link(p_link_id uuid, p_name text, p_email text, p_document jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v public.patternly_public_links;
  v_document_id uuid;
begin
  update public.patternly_public_links set use_count = use_count + 1
  where id = p_link_id and is_active and coalesce(expires_at > now(), true) and coalesce(use_count < max_uses, true) returning * into v;
  if v.id is null then return null; end if;
  insert into public.patternly_generated_documents (workspace_id, template_id, template_version, template_title, title, language, jurisdiction_codes,
    body_tiptap, body_text, context_values, output_format, is_personal, created_by)
  select v.workspace_id, t.id, t.version, t.title, left(p_document ->> 'title', 500), t.primary_language, t.jurisdiction_codes, p_document -> 'body',
    p_document ->> 'text', p_document -> 'values', v.output_format, t.is_personal, null
  from public.patternly_templates t where t.id = v.template_id returning id into v_document_id;
  insert into public.patternly_public_link_submissions (link_id, submitter_name, submitter_email, status, generated_document_id)
  values (v.id, nullif(trim(p_name), ''), nullif(trim(p_email), ''), 'completed', v_document_id);
  perform app.happened(v, 'used', array[v.created_by], jsonb_build_object('by', coalesce(nullif(trim(p_name), ''), nullif(trim(p_email), ''), 'A visitor'),
    'notice', 'Somebody has filled in your template'));
  return v_document_id;
end $$;

select app.offer('public.use_patternly_link(uuid,text,text,jsonb)', 'service_role');

create or replace function app.is_curator() returns boolean language sql stable security definer set search_path = '' as $$
  select exists (select from public.patternly_curators where user_id = auth.uid()) or public.is_super_admin()
$$;

create or replace function public.is_template_curator() returns boolean language sql stable security definer set search_path = '' as $$
  select app.is_curator()
$$;

select app.offer('public.is_template_curator()', 'authenticated');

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
        'primary_language', 'languages', 'jurisdiction_codes', 'tags', 'estimated_minutes', 'difficulty']) name)
      || jsonb_build_object('publisher', (select name from public.workspaces where id = v.workspace_id)))
  returning id into v_id;
  return v_id;
end $$;

select app.offer('public.submit_patternly_template(uuid,text)', 'authenticated');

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

create or replace function public.withdraw_patternly_listing(p_template_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  delete from public.patternly_listings where template_id = p_template_id and workspace_id is not null
    and (workspace_id = any (app.my_workspaces('admin')) or app.is_curator());
  if not found then raise exception 'Only an admin of its workspace takes a template off the marketplace.' using errcode = '42501'; end if;
  update public.patternly_templates set is_published = false where id = p_template_id;
end $$;

select app.offer('public.withdraw_patternly_listing(uuid)', 'authenticated');

create or replace function app.patternly_is_entitled(p_template_id uuid, p_workspace_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (select from public.patternly_template_pricing where template_id = p_template_id and price_minor > 0)
    or exists (select from public.patternly_purchases where template_id = p_template_id and workspace_id = p_workspace_id and status = 'paid')
$$;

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
    select coalesce(jsonb_agg(b order by n), '[]') into v_blocks from jsonb_array_elements(v_blocks) with ordinality e (b, n)
    where n <= least(greatest(jsonb_array_length(v_blocks) / 6, 2), 10);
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
    v_version.body_tiptap := v.body_tiptap;
    v_version.variables := app.patternly_own_variables(v);
  elsif v.is_standard then v_version.body_tiptap := v.body_tiptap;
  elsif v_listing.template_id is null then raise exception 'This template isn’t there any more.' using errcode = '42501';
  else
    -- Nobody takes the money back while it is installed.
    select id into v_purchase_id from public.patternly_purchases
    where template_id = v.id and workspace_id = p_workspace_id and status = 'paid' for key share;
    if v_purchase_id is null and not app.patternly_is_entitled(v.id, p_workspace_id) then
      raise exception 'Buy this template before you install it.' using errcode = '42501', detail = 'unpaid';
    end if;
    select * into v_version from public.patternly_template_versions where id = v_listing.version_id;
    v := jsonb_populate_record(v, (to_jsonb(v_listing) - '{template_id,workspace_id}'::text[]));
  end if;
  insert into public.patternly_templates (workspace_id, slug, title, description, summary, category_id, jurisdiction_codes, languages, primary_language,
    body_tiptap, output_formats, signature_required, signature_party_keys, is_personal, tags, cover_image_url, estimated_minutes, difficulty,
    parent_template_id, purchase_id, created_by)
  values (p_workspace_id, left(regexp_replace(lower(v.slug), '\s+', '-', 'g'), 150) || '-copy-' || to_hex((extract(epoch from clock_timestamp()) * 1000)::bigint),
    left(v.title, 290) || ' (Copy)', v.description, v.summary, v.category_id, v.jurisdiction_codes, v.languages, v.primary_language, v_version.body_tiptap,
    v.output_formats, v.signature_required, v.signature_party_keys, v.is_personal, v.tags, v.cover_image_url, v.estimated_minutes, v.difficulty,
    v.id, v_purchase_id, auth.uid())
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

create or replace function public.patternly_lineage(p_template_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  with recursive seen as materialized (
    -- Of others, the title that curators saw.
    select id, case when t.workspace_id = any (mine) or is_standard then t.title else l.title end as title, parent_template_id, is_published,
      is_standard, t.created_at
    from (select app.my_workspaces() as mine) m cross join public.patternly_templates t left join public.patternly_listings l on l.template_id = t.id
    where t.workspace_id = any (mine) or is_standard or l.template_id is not null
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

create or replace function public.resolve_patternly_report(p_id uuid, p_status text, p_notes text default null) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not app.is_curator() then raise exception 'Only curators answer reports.' using errcode = '42501'; end if;
  update public.patternly_abuse_reports set status = p_status, resolution_notes = nullif(trim(p_notes), ''),
    resolved_by = case when p_status <> 'open' then auth.uid() end, resolved_at = case when p_status <> 'open' then now() end
  where id = p_id;
end $$;

select app.offer('public.resolve_patternly_report(uuid,text,text)', 'authenticated');

create or replace function app.patternly_priced() returns table (template_id uuid) language sql stable security definer set search_path = '' as $$
  select template_id from public.patternly_template_pricing where price_minor > 0
$$;

create or replace function public.begin_patternly_purchase(p_template_id uuid, p_workspace_id uuid, p_buyer_id uuid) returns public.patternly_purchases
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
  where template_id = p_template_id and workspace_id = p_workspace_id and buyer_id = p_buyer_id and status = 'open'
    and price_minor = v_price.price_minor and currency = v_price.currency and created_at > now() - interval '20 hours'
  order by created_at desc limit 1;
  if v.id is null then
    insert into public.patternly_purchases
      (template_id, template_title, seller_workspace_id, workspace_id, buyer_id, price_minor, currency, royalty_minor)
    values (p_template_id, v_listing.title, v_price.workspace_id, p_workspace_id, p_buyer_id, v_price.price_minor, v_price.currency,
      v_price.price_minor * v_price.royalty_percent / 100)
    returning * into v;
  end if;
  return v;
end $$;

select app.offer('public.begin_patternly_purchase(uuid,uuid,uuid)', 'service_role');

create or replace function public.settle_patternly_purchase(p_id uuid, p_facts jsonb) returns text language plpgsql security definer set search_path = '' as $$
declare
  v public.patternly_purchases;
  v_returned int := coalesce((p_facts ->> 'returned')::int, 0);
  v_is_second boolean;
  v_copies uuid[];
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
    v_is_second := v.template_id is null or exists (select from public.patternly_purchases
      where template_id = v.template_id and workspace_id = v.workspace_id and status in ('paid', 'refunding'));
    update public.patternly_purchases set status = case when v_is_second then 'refunded' else 'paid' end, paid_at = now(),
      payment_id = p_facts ->> 'payment', charge_id = p_facts ->> 'charge', refunded_at = case when v_is_second then now() end
    where id = v.id returning * into v;
    perform app.patternly_plan_payments();
    if v_is_second then return case when v_returned < v.price_minor then 'refund' end; end if;
    if v.seller_workspace_id is not null then
      insert into public.patternly_earnings (purchase_id, workspace_id, currency, gross_minor, royalty_minor)
      values (v.id, v.seller_workspace_id, v.currency, v.price_minor, v.royalty_minor) on conflict do nothing;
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

create or replace function public.begin_patternly_refund(p_id uuid, p_user_id uuid) returns public.patternly_purchases
language plpgsql security definer set search_path = '' as $$
declare v public.patternly_purchases;
begin
  select * into v from public.patternly_purchases where id = p_id for update;
  if v.id is null or not exists (select from public.workspace_members where workspace_id = v.workspace_id and user_id = p_user_id
    and (role in ('owner', 'admin') or role = 'editor' and v.buyer_id = p_user_id))
  then
    raise exception 'Only whoever bought it, or an admin, gives a purchase back.' using errcode = '42501';
  elsif v.status in ('refunding', 'refunded') then return v;
  elsif v.status <> 'paid' then raise exception 'This was never paid.' using errcode = 'PT409', detail = 'unpaid';
  elsif v.used_at is not null then
    raise exception 'Documents were made of this template, so it can’t be given back.' using errcode = 'PT409', detail = 'used';
  elsif v.paid_at < now() - interval '14 days' then
    raise exception 'A template can be given back within 14 days.' using errcode = 'PT409', detail = 'late';
  end if;
  delete from public.patternly_templates where purchase_id = v.id;
  update public.patternly_purchases set status = 'refunding' where id = v.id returning * into v;
  -- Nothing of it is paid out while the money is on its way.
  update public.patternly_earnings set reversed_minor = royalty_minor where purchase_id = v.id;
  return v;
end $$;

select app.offer('public.begin_patternly_refund(uuid,uuid)', 'service_role');

create or replace function app.patternly_note_use() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.patternly_purchases p set used_at = now()
  from public.patternly_templates t where t.purchase_id = p.id and p.used_at is null and t.id in (select template_id from added);
  return null;
end $$;

create or replace function app.patternly_due_earnings(p_workspace_id uuid, p_currency text) returns setof public.patternly_earnings
language sql stable security definer set search_path = '' as $$
  select e.* from public.patternly_earnings e join public.patternly_purchases p on p.id = e.purchase_id
  where e.workspace_id = p_workspace_id and e.currency = p_currency and e.royalty_minor - e.reversed_minor <> e.transferred_minor
    and (e.royalty_minor - e.reversed_minor < e.transferred_minor or p.used_at is not null or p.paid_at < now() - interval '14 days')
    and not exists (select from public.patternly_payout_parts t join public.patternly_payouts o on o.id = t.payout_id
      where t.earning_id = e.id and o.status = 'processing')
$$;

create or replace function public.begin_patternly_payout(p_workspace_id uuid, p_currency text, p_user_id uuid) returns public.patternly_payouts
language plpgsql security definer set search_path = '' as $$
declare
  v_payout public.patternly_payouts;
  v_earning record;
  v_owed int;
  v_taken int;
begin
  perform from public.patternly_payment_accounts where workspace_id = p_workspace_id and payouts_enabled for update;
  if not found then raise exception 'Connect the account that is to be paid first.' using errcode = 'PT409', detail = 'account'; end if;
  select coalesce(sum(transferred_minor - (royalty_minor - reversed_minor)) filter (where royalty_minor - reversed_minor < transferred_minor), 0)
  into v_owed from app.patternly_due_earnings(p_workspace_id, p_currency);
  insert into public.patternly_payouts (workspace_id, currency, total_minor, requested_by) values (p_workspace_id, p_currency, 0, p_user_id)
  returning * into v_payout;
  for v_earning in
    select id, royalty_minor - reversed_minor - transferred_minor as due from app.patternly_due_earnings(p_workspace_id, p_currency)
    order by royalty_minor - reversed_minor < transferred_minor desc, created_at, id
  loop
    v_taken := case when v_earning.due > 0 then least(v_owed, v_earning.due) else 0 end;
    v_owed := v_owed - v_taken;
    insert into public.patternly_payout_parts (payout_id, earning_id, amount_minor, sent_minor)
    values (v_payout.id, v_earning.id, v_earning.due, greatest(v_earning.due, 0) - v_taken);
  end loop;
  update public.patternly_payouts set total_minor = (select coalesce(sum(sent_minor), 0) from public.patternly_payout_parts where payout_id = v_payout.id)
  where id = v_payout.id returning * into v_payout;
  if v_payout.total_minor = 0 then
    raise exception 'Nothing can be paid out in % yet. Sales are yours once they can no longer be given back.', p_currency using errcode = 'PT409', detail = 'nothing';
  end if;
  return v_payout;
end $$;

select app.offer('public.begin_patternly_payout(uuid,text,uuid)', 'service_role');

create or replace function public.keep_patternly_transfer(p_part_id uuid, p_transfer_id text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.patternly_payouts;
begin
  select o.* into v from public.patternly_payout_parts t join public.patternly_payouts o on o.id = t.payout_id where t.id = p_part_id for update of o;
  if v.status is distinct from 'processing' then return; end if;
  update public.patternly_payout_parts set transfer_id = p_transfer_id where id = p_part_id and sent_minor > 0;
  if exists (select from public.patternly_payout_parts where payout_id = v.id and sent_minor > 0 and transfer_id is null) then return; end if;
  -- The sales of a payout always cover what was owed, or there would have been nothing to pay.
  update public.patternly_earnings e set transferred_minor = transferred_minor + t.amount_minor
  from public.patternly_payout_parts t where t.payout_id = v.id and t.earning_id = e.id;
  update public.patternly_payouts set status = 'paid', paid_at = now() where id = v.id;
end $$;

select app.offer('public.keep_patternly_transfer(uuid,text)', 'service_role');

create or replace function public.patternly_earnings_summary(p_workspace_id uuid)
returns table (currency text, gross int, royalty int, pending int, available int, paid int, count int) language sql stable security definer set search_path = '' as $$
  select e.currency, sum(gross_minor)::int, sum(royalty_minor - reversed_minor)::int,
    sum(greatest(royalty_minor - reversed_minor - transferred_minor, 0))::int,
    greatest((select coalesce(sum(d.royalty_minor - d.reversed_minor - d.transferred_minor), 0) from app.patternly_due_earnings(p_workspace_id, e.currency) d), 0)::int,
    sum(transferred_minor)::int, count(*)::int
  from public.patternly_earnings e where workspace_id = p_workspace_id and p_workspace_id = any (app.my_workspaces('admin')) group by 1 order by 1
$$;

select app.offer('public.patternly_earnings_summary(uuid)', 'authenticated');

create or replace function public.wake_patternly_sale(p_id uuid, p_at timestamptz default now()) returns void language plpgsql security definer set search_path = '' as $$
begin
  perform app.wake_work('patternly-sale', p_at, jsonb_build_object('purchase_id', p_id, 'lane', p_id));
end $$;

select app.offer('public.wake_patternly_sale(uuid,timestamp with time zone)', 'service_role');

create or replace function app.patternly_plan_payments() returns void language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.patternly_purchases where paid_at is not null) then
    perform app.wake_work('patternly-payments', now() + interval '1 day');
  end if;
end $$;
set check_function_bodies = on;
-- End of the functions.

select app.lock_table('public.patternly_curators');
create policy read on public.patternly_curators for select to authenticated using (user_id = (select auth.uid()) or (select public.is_super_admin()));
create policy appoint on public.patternly_curators to authenticated using ((select public.is_super_admin()));

select app.protect_workspace('public.patternly_template_pricing', 'viewer', 'admin'), app.only_read('public.patternly_template_pricing');
select app.lock_table('public.patternly_publish_requests'), app.only_read('public.patternly_publish_requests');
create policy read on public.patternly_publish_requests for select to authenticated using (
  workspace_id = any ((select app.my_workspaces('editor'))::uuid[]) or (select app.is_curator()));

-- Whoever is signed in looks at the marketplace. Its functions write it.
select app.lock_table('public.patternly_listings'), app.only_read('public.patternly_listings');
create policy read on public.patternly_listings for select to authenticated using ((select auth.uid()) is not null);
select app.lock_table('public.patternly_marketplace_stats'), app.only_read('public.patternly_marketplace_stats');
create policy read on public.patternly_marketplace_stats for select to authenticated using ((select auth.uid()) is not null);
select app.lock_table('public.patternly_template_views'), app.only_read('public.patternly_template_views');
select app.protect_workspace('public.patternly_template_installs'), app.only_read('public.patternly_template_installs');

-- Nobody praises what their own workspace publishes, and whoever has to buy a template rates it once they have it.
select app.protect_personal('public.patternly_template_ratings');
create policy of_others on public.patternly_template_ratings as restrictive to authenticated using (true) with check (
  template_id in (select template_id from public.patternly_listings where workspace_id is null or workspace_id <> all ((select app.my_workspaces('guest'))::uuid[]))
  and (template_id not in (select template_id from app.patternly_priced()) or template_id in (
    select template_id from public.patternly_purchases where status = 'paid' and workspace_id = any ((select app.my_workspaces())::uuid[]))));

select app.lock_table('public.patternly_abuse_reports'), app.only_read('public.patternly_abuse_reports');
grant insert (template_id, category, reason, details) on public.patternly_abuse_reports to authenticated;
create policy report on public.patternly_abuse_reports for insert to authenticated with check (reporter_user_id = (select auth.uid()));
create policy read on public.patternly_abuse_reports for select to authenticated using (
  reporter_user_id = (select auth.uid()) or (select app.is_curator()));
select app.lock_table('public.patternly_moderation_decisions'), app.only_read('public.patternly_moderation_decisions');
create policy read on public.patternly_moderation_decisions for select to authenticated using ((select app.is_curator()));

select app.protect_by('public.patternly_collections', '(select auth.uid()) is not null', '(select app.is_curator())'),
  app.protect_by('public.patternly_collection_items', '(select auth.uid()) is not null', '(select app.is_curator())');

-- Money: whoever runs the workspace sees what it earns, and its editors what it bought. The functions for it write all of this.
select app.protect_workspace('public.patternly_payment_accounts', 'admin', 'admin'), app.protect_workspace('public.patternly_earnings', 'admin', 'admin'),
  app.protect_workspace('public.patternly_payouts', 'admin', 'admin');
select app.only_read('public.patternly_payment_accounts'), app.only_read('public.patternly_earnings'), app.only_read('public.patternly_payouts');
select app.lock_table('public.patternly_payout_parts'), app.only_read('public.patternly_payout_parts');
create policy read on public.patternly_payout_parts for select to authenticated using (payout_id in (select id from public.patternly_payouts));
select app.lock_table('public.patternly_purchases'), app.only_read('public.patternly_purchases');
create policy read on public.patternly_purchases for select to authenticated using (workspace_id = any ((select app.my_workspaces('editor'))::uuid[]));
select app.hide_columns('public.patternly_purchases', 'session_id', 'payment_id', 'charge_id', 'seller_workspace_id', 'royalty_minor');
select app.hide_columns('public.patternly_payment_accounts', 'account_id');

-- What is made by a link is of its workspace, and its password is known to nobody.
select app.protect_workspace('public.patternly_public_links');
revoke insert, update on public.patternly_public_links from authenticated;
grant update (title, description, output_format, collect_email, max_uses, is_active, expires_at, brand_color, brand_logo_url, thank_you_message, notify_emails)
  on public.patternly_public_links to authenticated;
create policy ended on public.patternly_public_links as restrictive for update to authenticated using (is_active) with check (true);
select app.open_outside('public.patternly_public_links', 'patternly', true);
select app.hide_columns('public.patternly_public_links', 'password_hash');
select app.lock_table('public.patternly_public_link_submissions'), app.only_read('public.patternly_public_link_submissions');
create policy read on public.patternly_public_link_submissions for select to authenticated using (
  link_id in (select id from public.patternly_public_links where workspace_id = any ((select app.my_workspaces('editor'))::uuid[])));

create trigger count after insert or update or delete on public.patternly_template_ratings for each row execute function app.patternly_count();
create trigger count after insert on public.patternly_template_installs for each row execute function app.patternly_count();
create trigger count after insert on public.patternly_template_views for each row execute function app.patternly_count();
create trigger note_use after insert on public.patternly_generated_documents referencing new table as added
  for each statement execute function app.patternly_note_use();
create trigger note_use after insert on public.patternly_bulk_runs referencing new table as added
  for each statement execute function app.patternly_note_use();

select app.keep_history('public.patternly_public_links', 'juriva', 'link', 'title', 'templates/settings/links');
select app.open_channels('patternly-presence-', 'public.patternly_templates');
select app.repeat_work('patternly-payments', 'app.patternly_plan_payments');

select app.announce('public.patternly_template_pricing', 'public.patternly_publish_requests', 'public.patternly_listings', 'public.patternly_abuse_reports',
  'public.patternly_collections', 'public.patternly_collection_items', 'public.patternly_payouts', 'public.patternly_earnings', 'public.patternly_purchases',
  'public.patternly_public_links', 'public.patternly_public_link_submissions', 'public.patternly_payment_accounts', 'public.patternly_curators');
