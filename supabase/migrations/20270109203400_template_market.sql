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

create or replace function public.use_patternly_link(p_link_id uuid, p_name text, p_email text, p_visitor text, p_document jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v public.patternly_public_links;
  v_document_id uuid;
begin
  if not app.let_visitor('patternly ' || p_link_id, p_visitor, 60) then
    raise exception 'Very many documents come from one place.' using errcode = 'PT429';
  end if;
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

select app.offer('public.use_patternly_link(uuid,text,text,text,jsonb)', 'service_role');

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

create or replace function public.read_patternly_request(p_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('body', v.body_tiptap, 'variables', v.variables)
  from public.patternly_publish_requests r join public.patternly_template_versions v on v.id = r.version_id where r.id = p_id and app.is_curator()
$$;

select app.offer('public.read_patternly_request(uuid)', 'authenticated');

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
revoke insert on public.patternly_collections from authenticated;
grant insert (slug, title, description, cover_image_url, is_featured, display_order) on public.patternly_collections to authenticated;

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

-- The templates and clauses that everybody begins with.

insert into public.patternly_templates (id, slug, title, summary, category_id, difficulty, estimated_minutes, signature_required, signature_party_keys,
  is_personal, body_tiptap)
select id::uuid, slug, title, summary, category_id, difficulty, estimated_minutes, signature_required, signature_party_keys::text[], is_personal, body::jsonb
from (values
('3ab597b1-5232-483c-8036-fefe70c75ce1', 'mutual-nda', 'Mutual Non-Disclosure Agreement', 'Lets two companies talk openly before they decide to work together. Short, balanced and ready to sign.', 'confidentiality', 'simple', 5, true, '{"Other party","Company"}', false, $json${"type":"doc","content":[{"type":"heading","attrs":{"level":2,"sectionId":"section-1"}},{"type":"paragraph","content":[{"type":"text","text":"This agreement is made on "},{"type":"patternly_variable","attrs":{"key":"effective_date","label":"Effective Date","format":"date:long"}},{"type":"text","text":" between "},{"type":"patternly_variable","attrs":{"key":"our_company","label":"Our company","format":null},"marks":[{"type":"bold"}]},{"type":"text","text":", "},{"type":"patternly_variable","attrs":{"key":"our_address","label":"Our address","format":null}},{"type":"text","text":", and "},{"type":"patternly_variable","attrs":{"key":"other_company","label":"Other company","format":null},"marks":[{"type":"bold"}]},{"type":"text","text":", "},{"type":"patternly_variable","attrs":{"key":"other_address","label":"Other address","format":null}},{"type":"text","text":". Each may disclose Confidential Information to the other for the following purpose (the \""},{"type":"text","text":"Purpose","marks":[{"type":"bold"}]},{"type":"text","text":"\"): "},{"type":"patternly_variable","attrs":{"key":"purpose","label":"Purpose","format":null}},{"type":"text","text":"."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-2"},"content":[{"type":"text","text":"1. Confidential Information"}]},{"type":"paragraph","content":[{"type":"text","text":"\""},{"type":"text","text":"Confidential Information","marks":[{"type":"bold"}]},{"type":"text","text":"\" means all non-public information that one party (the \""},{"type":"text","text":"Discloser","marks":[{"type":"bold"}]},{"type":"text","text":"\") makes available to the other (the \""},{"type":"text","text":"Recipient","marks":[{"type":"bold"}]},{"type":"text","text":"\") for the Purpose, in any form, if it is marked confidential or a reasonable person would understand it to be so. That the parties are talking, and about what, is Confidential Information of both."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-3"},"content":[{"type":"text","text":"2. What it doesn't cover"}]},{"type":"paragraph","content":[{"type":"text","text":"Information isn't Confidential Information if the Recipient can show that it"}]},{"type":"bulletList","content":[{"type":"listItem","content":[{"type":"paragraph","content":[{"type":"text","text":"is or becomes public without a breach of this agreement,"}]}]},{"type":"listItem","content":[{"type":"paragraph","content":[{"type":"text","text":"was lawfully known to the Recipient before it was disclosed,"}]}]},{"type":"listItem","content":[{"type":"paragraph","content":[{"type":"text","text":"was received from someone free to disclose it, or"}]}]},{"type":"listItem","content":[{"type":"paragraph","content":[{"type":"text","text":"was developed by the Recipient without use of it."}]}]}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-4"},"content":[{"type":"text","text":"3. Duties of the Recipient"}]},{"type":"paragraph","content":[{"type":"text","text":"The Recipient"}]},{"type":"bulletList","content":[{"type":"listItem","content":[{"type":"paragraph","content":[{"type":"text","text":"uses Confidential Information for the Purpose only,"}]}]},{"type":"listItem","content":[{"type":"paragraph","content":[{"type":"text","text":"protects it as carefully as its own, and with no less than reasonable care,"}]}]},{"type":"listItem","content":[{"type":"paragraph","content":[{"type":"text","text":"shares it only with employees, affiliates and advisers who need it for the Purpose and are bound to secrecy, and answers for them, and"}]}]},{"type":"listItem","content":[{"type":"paragraph","content":[{"type":"text","text":"tells the Discloser without delay if it learns of unauthorised use or disclosure."}]}]}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-5"},"content":[{"type":"text","text":"4. Disclosure required by law"}]},{"type":"paragraph","content":[{"type":"text","text":"If the law or an authority requires disclosure, the Recipient gives the Discloser prompt notice where that is permitted, and discloses no more than it must. Nothing in this agreement prevents anyone from reporting a suspected breach of law to an authority, or from using rights that can't be waived."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-6"},"content":[{"type":"text","text":"5. Return and deletion"}]},{"type":"paragraph","content":[{"type":"text","text":"On request the Recipient returns or deletes Confidential Information within 30 days. It may keep copies that the law requires or that routine backups hold; these remain subject to this agreement."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-7"},"content":[{"type":"text","text":"6. Rights"}]},{"type":"paragraph","content":[{"type":"text","text":"All Confidential Information remains the Discloser's and is provided as it is. This agreement grants no licence and obliges nobody to disclose anything or to enter into any further agreement."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-8"},"content":[{"type":"text","text":"7. Term"}]},{"type":"paragraph","content":[{"type":"text","text":"This agreement covers what is disclosed within "},{"type":"patternly_variable","attrs":{"key":"disclosure_years","label":"Disclosure years","format":null}},{"type":"text","text":" years of its date. The duties under it last for "},{"type":"patternly_variable","attrs":{"key":"secrecy_years","label":"Secrecy years","format":null}},{"type":"text","text":" years from each disclosure, and for trade secrets as long as they remain secret."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-9"},"content":[{"type":"text","text":"8. General"}]},{"type":"paragraph","content":[{"type":"text","text":"Since damages may not be enough to make good a breach, the Discloser may also ask a court for an injunction. This agreement is the whole agreement on its subject, can be changed only in writing signed by both parties, and can't be assigned without consent. It is governed by the law of "},{"type":"patternly_variable","attrs":{"key":"governing_law","label":"Governing Law","format":null}},{"type":"text","text":", and the courts of "},{"type":"patternly_variable","attrs":{"key":"jurisdiction","label":"Jurisdiction","format":null}},{"type":"text","text":" have jurisdiction."}]}]}$json$),
('f093e188-9346-429e-8915-5d23fe142772', 'services-agreement', 'Services Agreement', 'The frame for all work that one company does for another: orders, payment, ownership, liability and how it ends.', 'business', 'standard', 15, true, '{"Client","Company"}', false, $json${"type":"doc","content":[{"type":"heading","attrs":{"level":2,"sectionId":"section-1"}},{"type":"paragraph","content":[{"type":"text","text":"This agreement is made on "},{"type":"patternly_variable","attrs":{"key":"effective_date","label":"Effective Date","format":"date:long"}},{"type":"text","text":" between "},{"type":"patternly_variable","attrs":{"key":"our_company","label":"Our company","format":null},"marks":[{"type":"bold"}]},{"type":"text","text":", "},{"type":"patternly_variable","attrs":{"key":"our_address","label":"Our address","format":null}},{"type":"text","text":" (the \""},{"type":"text","text":"Provider","marks":[{"type":"bold"}]},{"type":"text","text":"\"), and "},{"type":"patternly_variable","attrs":{"key":"client_company","label":"Client company","format":null},"marks":[{"type":"bold"}]},{"type":"text","text":", "},{"type":"patternly_variable","attrs":{"key":"client_address","label":"Client address","format":null}},{"type":"text","text":" (the \""},{"type":"text","text":"Client","marks":[{"type":"bold"}]},{"type":"text","text":"\")."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-2"},"content":[{"type":"text","text":"1. Services"}]},{"type":"paragraph","content":[{"type":"text","text":"1.1 The Provider performs the services described in one or more statements of work that both parties sign (each a \""},{"type":"text","text":"Statement of Work","marks":[{"type":"bold"}]},{"type":"text","text":"\"). Each one is part of this agreement. Where they conflict, this agreement prevails unless the Statement of Work names the clause that it changes."}]},{"type":"paragraph","content":[{"type":"text","text":"1.2 The Provider performs the services with the skill and care of an experienced professional, by qualified people, and in accordance with applicable law."}]},{"type":"paragraph","content":[{"type":"text","text":"1.3 Changes to scope, dates or fees take effect once both parties have agreed to them in writing, for which e-mail is enough."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-3"},"content":[{"type":"text","text":"2. The Client's part"}]},{"type":"paragraph","content":[{"type":"text","text":"2.1 The Client gives the Provider the information, access and decisions that the services reasonably need, in good time. Dates move by as long as these are late."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-4"},"content":[{"type":"text","text":"3. Fees and payment"}]},{"type":"paragraph","content":[{"type":"text","text":"3.1 The Client pays the fees stated in each Statement of Work. Travel and other expenses are reimbursed at cost if the Client approved them beforehand."}]},{"type":"paragraph","content":[{"type":"text","text":"3.2 Invoices are payable within "},{"type":"patternly_variable","attrs":{"key":"payment_days","label":"Payment days","format":null}},{"type":"text","text":" days of receipt. Fees exclude value added and sales taxes, which the Client pays in addition where they apply."}]},{"type":"paragraph","content":[{"type":"text","text":"3.3 The Client may withhold an amount that it disputes in good faith, if it explains the reason in writing before the due date and pays the rest on time."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-5"},"content":[{"type":"text","text":"4. Ownership of results"}]},{"type":"paragraph","content":[{"type":"text","text":"4.1 On full payment, the Provider assigns to the Client all rights in the results that it makes for the Client under a Statement of Work."}]},{"type":"paragraph","content":[{"type":"text","text":"4.2 Tools, methods and materials that the Provider had before, or develops independently of the services, remain the Provider's. Where results contain them, the Client receives a perpetual, worldwide, non-exclusive and royalty-free licence to use them as part of those results."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-6"},"content":[{"type":"text","text":"5. Confidentiality"}]},{"type":"paragraph","content":[{"type":"text","text":"5.1 Each party keeps secret what it learns from the other that is marked confidential or is evidently so, uses it for this agreement only, and shares it only with people who need it and are bound to the same secrecy."}]},{"type":"paragraph","content":[{"type":"text","text":"5.2 This doesn't cover information that is or becomes public without a breach, that the recipient already had or developed on its own, or that it lawfully received from others. What the law or an authority requires to be disclosed may be disclosed, after notice where that is permitted."}]},{"type":"paragraph","content":[{"type":"text","text":"5.3 These duties last for three years after this agreement ends, and for trade secrets as long as they remain secret."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-7"},"content":[{"type":"text","text":"6. Personal data"}]},{"type":"paragraph","content":[{"type":"text","text":"6.1 Where the Provider processes personal data on the Client's behalf, the parties sign a data processing agreement before that begins."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-8"},"content":[{"type":"text","text":"7. Warranty"}]},{"type":"paragraph","content":[{"type":"text","text":"7.1 The Provider corrects, at its own cost, results that don't conform to the Statement of Work if the Client reports this within "},{"type":"patternly_variable","attrs":{"key":"warranty_days","label":"Warranty days","format":null}},{"type":"text","text":" days of delivery. If the Provider can't do so within a reasonable time, the Client may have the fees for the non-conforming part refunded."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-9"},"content":[{"type":"text","text":"8. Liability"}]},{"type":"paragraph","content":[{"type":"text","text":"8.1 Neither party limits its liability for death or personal injury, fraud, intent or gross negligence, or for anything else for which the law forbids a limit."}]},{"type":"paragraph","content":[{"type":"text","text":"8.2 Apart from that, neither party is liable for lost profit or for indirect or consequential loss, and each party's total liability in a contract year is limited to the fees paid and payable in that year. This doesn't limit the Client's duty to pay the fees."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-10"},"content":[{"type":"text","text":"9. Term and termination"}]},{"type":"paragraph","content":[{"type":"text","text":"9.1 This agreement begins on the date above and continues until ended. Either party may end it with "},{"type":"patternly_variable","attrs":{"key":"notice_days","label":"Notice days","format":null}},{"type":"text","text":" days' written notice; Statements of Work that are then under way are completed under its terms, unless the parties agree otherwise."}]},{"type":"paragraph","content":[{"type":"text","text":"9.2 Either party may end this agreement or a Statement of Work at once if the other materially breaches it and doesn't remedy that within 30 days of written notice, or becomes insolvent."}]},{"type":"paragraph","content":[{"type":"text","text":"9.3 On termination the Client pays for the services performed until then. Clauses 3 to 8 and 10 continue."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-11"},"content":[{"type":"text","text":"10. General"}]},{"type":"paragraph","content":[{"type":"text","text":"10.1 The Provider is an independent contractor. Neither party may assign this agreement without the other's written consent, which isn't unreasonably withheld."}]},{"type":"paragraph","content":[{"type":"text","text":"10.2 Neither party is responsible for delay caused by events beyond its reasonable control, as long as it tells the other promptly and does what it can to limit the effects."}]},{"type":"paragraph","content":[{"type":"text","text":"10.3 This agreement, with its Statements of Work, is the whole agreement of the parties on its subject. Changes need a document that both sign. If a provision is invalid, the others remain in force."}]},{"type":"paragraph","content":[{"type":"text","text":"10.4 This agreement is governed by the law of "},{"type":"patternly_variable","attrs":{"key":"governing_law","label":"Governing Law","format":null}},{"type":"text","text":". The courts of "},{"type":"patternly_variable","attrs":{"key":"jurisdiction","label":"Jurisdiction","format":null}},{"type":"text","text":" have exclusive jurisdiction."}]}]}$json$),
('b1ee7ab1-e145-4830-8925-205d88caa20a', 'statement-of-work', 'Statement of Work', 'Says exactly what is delivered, by when, for how much, and when it counts as accepted.', 'business', 'standard', 15, true, '{"Client","Company"}', false, $json${"type":"doc","content":[{"type":"heading","attrs":{"level":2,"sectionId":"section-1"}},{"type":"paragraph","content":[{"type":"text","text":"Under the Services Agreement of "},{"type":"patternly_variable","attrs":{"key":"agreement_date","label":"Agreement date","format":"date:long"}},{"type":"text","text":" between "},{"type":"patternly_variable","attrs":{"key":"our_company","label":"Our company","format":null},"marks":[{"type":"bold"}]},{"type":"text","text":" (the \""},{"type":"text","text":"Provider","marks":[{"type":"bold"}]},{"type":"text","text":"\") and "},{"type":"patternly_variable","attrs":{"key":"client_company","label":"Client company","format":null},"marks":[{"type":"bold"}]},{"type":"text","text":" (the \""},{"type":"text","text":"Client","marks":[{"type":"bold"}]},{"type":"text","text":"\"). Terms defined there mean the same here."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-2"},"content":[{"type":"text","text":"1. Purpose"}]},{"type":"paragraph","content":[{"type":"patternly_variable","attrs":{"key":"project_purpose","label":"Project purpose","format":null}}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-3"},"content":[{"type":"text","text":"2. Deliverables"}]},{"type":"paragraph","content":[{"type":"text","text":"1"},{"type":"text","text":" — "},{"type":"patternly_variable","attrs":{"key":"deliverable_1","label":"Deliverable 1","format":null}},{"type":"text","text":" — "},{"type":"patternly_variable","attrs":{"key":"criteria_1","label":"Criteria 1","format":null}},{"type":"text","text":" — "},{"type":"patternly_variable","attrs":{"key":"due_1","label":"Due 1","format":"date:long"}}]},{"type":"paragraph","content":[{"type":"text","text":"2"},{"type":"text","text":" — "},{"type":"patternly_variable","attrs":{"key":"deliverable_2","label":"Deliverable 2","format":null}},{"type":"text","text":" — "},{"type":"patternly_variable","attrs":{"key":"criteria_2","label":"Criteria 2","format":null}},{"type":"text","text":" — "},{"type":"patternly_variable","attrs":{"key":"due_2","label":"Due 2","format":"date:long"}}]},{"type":"paragraph","content":[{"type":"text","text":"3"},{"type":"text","text":" — "},{"type":"patternly_variable","attrs":{"key":"deliverable_3","label":"Deliverable 3","format":null}},{"type":"text","text":" — "},{"type":"patternly_variable","attrs":{"key":"criteria_3","label":"Criteria 3","format":null}},{"type":"text","text":" — "},{"type":"patternly_variable","attrs":{"key":"due_3","label":"Due 3","format":"date:long"}}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-4"},"content":[{"type":"text","text":"3. Out of scope"}]},{"type":"paragraph","content":[{"type":"text","text":"What isn't listed above isn't included. In particular: "},{"type":"patternly_variable","attrs":{"key":"out_of_scope","label":"Out of scope","format":null}},{"type":"text","text":". Either party may propose to add it as a change."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-5"},"content":[{"type":"text","text":"4. Assumptions"}]},{"type":"bulletList","content":[{"type":"listItem","content":[{"type":"paragraph","content":[{"type":"patternly_variable","attrs":{"key":"client_contact","label":"Client contact","format":null}},{"type":"text","text":" decides for the Client, and "},{"type":"patternly_variable","attrs":{"key":"our_contact","label":"Our contact","format":null}},{"type":"text","text":" for the Provider."}]}]},{"type":"listItem","content":[{"type":"paragraph","content":[{"type":"text","text":"The Client provides the material, access and test data needed for each deliverable at least ten working days before it is due."}]}]}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-6"},"content":[{"type":"text","text":"5. Acceptance"}]},{"type":"paragraph","content":[{"type":"text","text":"The Client tests each deliverable within ten working days and either accepts it or names in writing where it misses its criteria. The Provider corrects that and delivers again. A deliverable also counts as accepted if the Client puts it to productive use, or doesn't respond within that time after one reminder."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-7"},"content":[{"type":"text","text":"6. Fees"}]},{"type":"paragraph","content":[{"type":"text","text":"The fee for all deliverables together is "},{"type":"patternly_variable","attrs":{"key":"contract_value","label":"Contract value","format":"currency"}},{"type":"text","text":"."}]},{"type":"paragraph","content":[{"type":"text","text":"Each fee is invoiced when its deliverable is accepted. These fees are fixed unless the parties agree on a change."}]}]}$json$),
('4bd64bb8-d87d-41e4-877d-bf828c0a5bb3', 'contractor-agreement', 'Independent Contractor Agreement', 'For a freelancer: the work, the rate, who owns the result, and what keeps the two of you independent.', 'business', 'standard', 15, true, '{"Contractor","Company"}', false, $json${"type":"doc","content":[{"type":"heading","attrs":{"level":2,"sectionId":"section-1"}},{"type":"paragraph","content":[{"type":"text","text":"Between "},{"type":"patternly_variable","attrs":{"key":"our_company","label":"Our company","format":null},"marks":[{"type":"bold"}]},{"type":"text","text":", "},{"type":"patternly_variable","attrs":{"key":"our_address","label":"Our address","format":null}},{"type":"text","text":" (the \""},{"type":"text","text":"Company","marks":[{"type":"bold"}]},{"type":"text","text":"\"), and "},{"type":"patternly_variable","attrs":{"key":"contractor_name","label":"Contractor name","format":null},"marks":[{"type":"bold"}]},{"type":"text","text":", "},{"type":"patternly_variable","attrs":{"key":"contractor_address","label":"Contractor address","format":null}},{"type":"text","text":" (the \""},{"type":"text","text":"Contractor","marks":[{"type":"bold"}]},{"type":"text","text":"\"), from "},{"type":"patternly_variable","attrs":{"key":"start_date","label":"Start date","format":"date:long"}},{"type":"text","text":"."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-2"},"content":[{"type":"text","text":"1. The work"}]},{"type":"paragraph","content":[{"type":"text","text":"The Contractor provides the following services: "},{"type":"patternly_variable","attrs":{"key":"services","label":"Services","format":null}},{"type":"text","text":". The Contractor decides how, where and when to do the work, within the agreed dates, and uses their own equipment."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-3"},"content":[{"type":"text","text":"2. Payment"}]},{"type":"paragraph","content":[{"type":"text","text":"The Company pays "},{"type":"patternly_variable","attrs":{"key":"rate","label":"Rate","format":"currency"}},{"type":"text","text":" per "},{"type":"patternly_variable","attrs":{"key":"rate_unit","label":"Rate unit","format":null}},{"type":"text","text":", up to "},{"type":"patternly_variable","attrs":{"key":"budget","label":"Budget","format":"currency"}},{"type":"text","text":" unless it agrees to more beforehand. The Contractor invoices monthly with a record of the work; invoices are payable within "},{"type":"patternly_variable","attrs":{"key":"payment_days","label":"Payment days","format":null}},{"type":"text","text":" days."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-4"},"content":[{"type":"text","text":"3. Independence"}]},{"type":"paragraph","content":[{"type":"text","text":"The Contractor is self-employed, free to work for others, and responsible for their own taxes, insurance and social contributions. Nothing here creates employment, partnership or agency. The Contractor may have suitable others do the work, after telling the Company, and remains responsible for it."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-5"},"content":[{"type":"text","text":"4. Results"}]},{"type":"paragraph","content":[{"type":"text","text":"On payment, the Contractor assigns to the Company all rights in what they create for it under this agreement and, as far as the law permits, waives moral rights in it. The Contractor lists earlier work and third-party material, open source included, before using it in the results, and grants the Company a perpetual, non-exclusive licence to their own earlier work as part of them."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-6"},"content":[{"type":"text","text":"5. Confidentiality"}]},{"type":"paragraph","content":[{"type":"text","text":"The Contractor keeps the Company's non-public information secret, uses it only for this work, and returns or deletes it at the end. This duty lasts for three years after the end, and for trade secrets as long as they remain secret."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-7"},"content":[{"type":"text","text":"6. Assurances"}]},{"type":"paragraph","content":[{"type":"text","text":"The Contractor is free to enter into this agreement, does the work with professional care, and to the best of their knowledge infringes nobody's rights with it."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-8"},"content":[{"type":"text","text":"7. End"}]},{"type":"paragraph","content":[{"type":"text","text":"Either party may end this agreement with "},{"type":"patternly_variable","attrs":{"key":"notice_days","label":"Notice days","format":null}},{"type":"text","text":" days' written notice, or at once for a material breach that isn't remedied within 14 days of notice. The Company pays for the work done until then. Clauses 4 and 5 continue."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-9"},"content":[{"type":"text","text":"8. General"}]},{"type":"paragraph","content":[{"type":"text","text":"Changes need the written agreement of both parties. This agreement is governed by the law of "},{"type":"patternly_variable","attrs":{"key":"governing_law","label":"Governing Law","format":null}},{"type":"text","text":"."}]}]}$json$),
('8c9300de-5167-4223-8f85-77e1b01becc8', 'letter-of-intent', 'Letter of Intent', 'Writes down the key points of a deal before the contract, and says clearly which of them already bind.', 'corporate', 'standard', 10, true, '{"Other party","Company"}', false, $json${"type":"doc","content":[{"type":"heading","attrs":{"level":2,"sectionId":"section-1"}},{"type":"paragraph","content":[{"type":"patternly_variable","attrs":{"key":"date","label":"Date","format":"date:long"}}]},{"type":"paragraph","content":[{"type":"patternly_variable","attrs":{"key":"other_company","label":"Other company","format":null},"marks":[{"type":"bold"}]},{"type":"hardBreak"},{"type":"patternly_variable","attrs":{"key":"other_address","label":"Other address","format":null}}]},{"type":"paragraph","content":[{"type":"text","text":"Dear "},{"type":"patternly_variable","attrs":{"key":"other_contact","label":"Other contact","format":null}},{"type":"text","text":","}]},{"type":"paragraph","content":[{"type":"text","text":"Thank you for our recent talks. This letter sets out the main terms on which "},{"type":"patternly_variable","attrs":{"key":"our_company","label":"Our company","format":null},"marks":[{"type":"bold"}]},{"type":"text","text":" and "},{"type":"patternly_variable","attrs":{"key":"other_company","label":"Other company","format":null},"marks":[{"type":"bold"}]},{"type":"text","text":" intend to "},{"type":"patternly_variable","attrs":{"key":"intended_deal","label":"Intended deal","format":null}},{"type":"text","text":"."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-2"},"content":[{"type":"text","text":"Main terms"}]},{"type":"paragraph","content":[{"type":"text","text":"Subject"},{"type":"text","text":" — "},{"type":"patternly_variable","attrs":{"key":"deal_subject","label":"Deal subject","format":null}}]},{"type":"paragraph","content":[{"type":"text","text":"Price and payment"},{"type":"text","text":" — "},{"type":"patternly_variable","attrs":{"key":"deal_price","label":"Deal price","format":"currency"}}]},{"type":"paragraph","content":[{"type":"text","text":"Conditions"},{"type":"text","text":" — "},{"type":"patternly_variable","attrs":{"key":"deal_conditions","label":"Deal conditions","format":null}}]},{"type":"paragraph","content":[{"type":"text","text":"Contract to be signed by"},{"type":"text","text":" — "},{"type":"patternly_variable","attrs":{"key":"target_date","label":"Target date","format":"date:long"}}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-3"},"content":[{"type":"text","text":"What doesn't bind yet"}]},{"type":"paragraph","content":[{"type":"text","text":"The terms above describe our intentions. They create no obligation to conclude the deal; only a final contract, signed by both of us, does."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-4"},"content":[{"type":"text","text":"What binds from today"}]},{"type":"orderedList","content":[{"type":"listItem","content":[{"type":"paragraph","content":[{"type":"text","text":"Exclusivity.","marks":[{"type":"bold"}]},{"type":"text","text":" Until "},{"type":"patternly_variable","attrs":{"key":"exclusivity_end","label":"Exclusivity end","format":"date:long"}},{"type":"text","text":" neither party negotiates a comparable deal with anyone else."}]}]},{"type":"listItem","content":[{"type":"paragraph","content":[{"type":"text","text":"Confidentiality.","marks":[{"type":"bold"}]},{"type":"text","text":" Both parties keep these talks, and what they learn in them, secret for two years."}]}]},{"type":"listItem","content":[{"type":"paragraph","content":[{"type":"text","text":"Costs.","marks":[{"type":"bold"}]},{"type":"text","text":" Each party bears its own costs, also if no contract follows."}]}]},{"type":"listItem","content":[{"type":"paragraph","content":[{"type":"text","text":"Law.","marks":[{"type":"bold"}]},{"type":"text","text":" The binding terms of this letter are governed by the law of "},{"type":"patternly_variable","attrs":{"key":"governing_law","label":"Governing Law","format":null}},{"type":"text","text":"."}]}]}]},{"type":"paragraph","content":[{"type":"text","text":"Either party may end the talks at any time by written notice; points 2 to 4 continue."}]},{"type":"paragraph","content":[{"type":"text","text":"If this reflects our understanding, please sign below."}]}]}$json$),
('34eb670b-13cb-47aa-8cec-0c12f14ef2b3', 'data-processing', 'Data Processing Agreement', 'For a supplier that handles personal data for you, with the points that Article 28 GDPR asks for.', 'privacy', 'advanced', 20, true, '{"Processor","Company"}', false, $json${"type":"doc","content":[{"type":"heading","attrs":{"level":2,"sectionId":"section-1"}},{"type":"paragraph","content":[{"type":"text","text":"Between "},{"type":"patternly_variable","attrs":{"key":"our_company","label":"Our company","format":null},"marks":[{"type":"bold"}]},{"type":"text","text":" (the \""},{"type":"text","text":"Controller","marks":[{"type":"bold"}]},{"type":"text","text":"\") and "},{"type":"patternly_variable","attrs":{"key":"processor_company","label":"Processor company","format":null},"marks":[{"type":"bold"}]},{"type":"text","text":" (the \""},{"type":"text","text":"Processor","marks":[{"type":"bold"}]},{"type":"text","text":"\"), in addition to their agreement of "},{"type":"patternly_variable","attrs":{"key":"agreement_date","label":"Agreement date","format":"date:long"}},{"type":"text","text":" (the \""},{"type":"text","text":"Main Agreement","marks":[{"type":"bold"}]},{"type":"text","text":"\"). Terms of Regulation (EU) 2016/679 (\""},{"type":"text","text":"GDPR","marks":[{"type":"bold"}]},{"type":"text","text":"\") mean the same here."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-2"},"content":[{"type":"text","text":"1. Subject and duration"}]},{"type":"paragraph","content":[{"type":"text","text":"Personal data","marks":[{"type":"bold"}]},{"type":"text","text":" — "},{"type":"patternly_variable","attrs":{"key":"data_categories","label":"Data categories","format":null}}]},{"type":"paragraph","content":[{"type":"text","text":"Data subjects","marks":[{"type":"bold"}]},{"type":"text","text":" — "},{"type":"patternly_variable","attrs":{"key":"data_subjects","label":"Data subjects","format":null}}]},{"type":"paragraph","content":[{"type":"text","text":"Duration","marks":[{"type":"bold"}]},{"type":"text","text":" — "},{"type":"text","text":"As long as the Main Agreement, and until the data is deleted"}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-3"},"content":[{"type":"text","text":"2. Instructions"}]},{"type":"paragraph","content":[{"type":"text","text":"The Processor processes personal data only on the Controller's documented instructions, including for transfers to third countries, unless Union or Member State law requires otherwise; it then informs the Controller beforehand where that law permits. It tells the Controller at once if it believes that an instruction infringes data protection law."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-4"},"content":[{"type":"text","text":"3. People and security"}]},{"type":"paragraph","content":[{"type":"text","text":"3.1 Everyone who processes the data is bound to confidentiality."}]},{"type":"paragraph","content":[{"type":"text","text":"3.2 The Processor takes the measures that Article 32 GDPR requires. At least these apply: "},{"type":"patternly_variable","attrs":{"key":"security_measures","label":"Security measures","format":null}},{"type":"text","text":". It may replace measures with others that protect no less."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-5"},"content":[{"type":"text","text":"4. Sub-processors"}]},{"type":"paragraph","content":[{"type":"text","text":"4.1 The Controller agrees to these sub-processors: "},{"type":"patternly_variable","attrs":{"key":"sub_processors","label":"Sub processors","format":null}},{"type":"text","text":"."}]},{"type":"paragraph","content":[{"type":"text","text":"4.2 The Processor announces any new or replaced sub-processor at least 30 days ahead. The Controller may object for good reason within that time; if no solution is found, it may end the affected services."}]},{"type":"paragraph","content":[{"type":"text","text":"4.3 The Processor binds each sub-processor by contract to the same duties and remains fully liable for it."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-6"},"content":[{"type":"text","text":"5. Support"}]},{"type":"paragraph","content":[{"type":"text","text":"The Processor assists the Controller, by suitable measures, in answering requests of data subjects and in complying with Articles 32 to 36 GDPR."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-7"},"content":[{"type":"text","text":"6. Personal data breaches"}]},{"type":"paragraph","content":[{"type":"text","text":"The Processor notifies the Controller of a personal data breach without undue delay and at the latest within "},{"type":"patternly_variable","attrs":{"key":"breach_hours","label":"Breach hours","format":null}},{"type":"text","text":" hours of becoming aware of it, with the information of Article 33(3) GDPR as far as it is known, and adds the rest as it becomes available."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-8"},"content":[{"type":"text","text":"7. Transfers"}]},{"type":"paragraph","content":[{"type":"text","text":"Personal data is transferred outside the European Economic Area only if the conditions of Chapter V GDPR are met."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-9"},"content":[{"type":"text","text":"8. End of processing"}]},{"type":"paragraph","content":[{"type":"text","text":"At the end of the services the Processor deletes or returns all personal data, as the Controller chooses, and deletes existing copies unless the law requires it to store them."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-10"},"content":[{"type":"text","text":"9. Evidence"}]},{"type":"paragraph","content":[{"type":"text","text":"The Processor makes available all information needed to show compliance with Article 28 GDPR, and allows for and contributes to audits by the Controller or an auditor that it appoints, with reasonable notice and during business hours."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-11"},"content":[{"type":"text","text":"10. Order of documents"}]},{"type":"paragraph","content":[{"type":"text","text":"Where this agreement and the Main Agreement conflict on data protection, this agreement prevails."}]}]}$json$),
('500ea7b1-bfe6-45d3-8835-55344a642527', 'offer-letter', 'Employment Offer Letter', 'A warm and complete offer: role, pay, benefits, start date and what happens next.', 'employment', 'simple', 10, true, '{"Candidate","Company"}', true, $json${"type":"doc","content":[{"type":"heading","attrs":{"level":2,"sectionId":"section-1"}},{"type":"paragraph","content":[{"type":"patternly_variable","attrs":{"key":"date","label":"Date","format":"date:long"}}]},{"type":"paragraph","content":[{"type":"text","text":"Dear "},{"type":"patternly_variable","attrs":{"key":"candidate_name","label":"Candidate name","format":null}},{"type":"text","text":","}]},{"type":"paragraph","content":[{"type":"text","text":"We very much enjoyed our conversations and would love to have you with us. On behalf of "},{"type":"patternly_variable","attrs":{"key":"our_company","label":"Our company","format":null}},{"type":"text","text":", I am delighted to offer you the position of "},{"type":"patternly_variable","attrs":{"key":"job_title","label":"Job title","format":null},"marks":[{"type":"bold"}]},{"type":"text","text":"."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-2"},"content":[{"type":"text","text":"Your role"}]},{"type":"paragraph","content":[{"type":"text","text":"Place of work","marks":[{"type":"bold"}]},{"type":"text","text":" — "},{"type":"patternly_variable","attrs":{"key":"work_place","label":"Work place","format":null}}]},{"type":"paragraph","content":[{"type":"text","text":"You report to","marks":[{"type":"bold"}]},{"type":"text","text":" — "},{"type":"patternly_variable","attrs":{"key":"manager_name","label":"Manager name","format":null}}]},{"type":"paragraph","content":[{"type":"text","text":"Working time","marks":[{"type":"bold"}]},{"type":"text","text":" — "},{"type":"patternly_variable","attrs":{"key":"weekly_hours","label":"Weekly hours","format":null}},{"type":"text","text":" hours a week"}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-3"},"content":[{"type":"text","text":"Your pay and benefits"}]},{"type":"bulletList","content":[{"type":"listItem","content":[{"type":"paragraph","content":[{"type":"text","text":"Salary","marks":[{"type":"bold"}]},{"type":"text","text":" of "},{"type":"patternly_variable","attrs":{"key":"annual_salary","label":"Annual salary","format":"currency"}},{"type":"text","text":" gross a year, paid monthly"}]}]},{"type":"listItem","content":[{"type":"paragraph","content":[{"type":"text","text":"Holiday","marks":[{"type":"bold"}]},{"type":"text","text":" of "},{"type":"patternly_variable","attrs":{"key":"holiday_days","label":"Holiday days","format":null}},{"type":"text","text":" days a year, in addition to public holidays"}]}]},{"type":"listItem","content":[{"type":"paragraph","content":[{"type":"patternly_variable","attrs":{"key":"other_benefits","label":"Other benefits","format":null}}]}]}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-4"},"content":[{"type":"text","text":"Conditions"}]},{"type":"paragraph","content":[{"type":"text","text":"This offer depends on proof that you may work in "},{"type":"patternly_variable","attrs":{"key":"country","label":"Country","format":null}},{"type":"text","text":". The first "},{"type":"patternly_variable","attrs":{"key":"probation_months","label":"Probation months","format":null}},{"type":"text","text":" months are a probation period, in which either of us may end the employment with "},{"type":"patternly_variable","attrs":{"key":"probation_notice","label":"Probation notice","format":null}},{"type":"text","text":" notice. The employment contract that follows contains the full terms and prevails over this letter."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-5"},"content":[{"type":"text","text":"What happens next"}]},{"type":"paragraph","content":[{"type":"text","text":"Please sign this letter by "},{"type":"patternly_variable","attrs":{"key":"answer_by","label":"Answer by","format":"date:long"}},{"type":"text","text":". We then send you the contract and everything you need for a good first day. If you have any questions, call me: "},{"type":"patternly_variable","attrs":{"key":"our_phone","label":"Our phone","format":null}},{"type":"text","text":"."}]},{"type":"paragraph","content":[{"type":"text","text":"We look forward to working with you."}]}]}$json$),
('3c428880-5567-49c9-876f-b1260becac3b', 'employment', 'Employment Contract', 'For somebody who joins the company: work, pay, holidays, secrecy and how it ends.', 'employment', 'standard', 15, true, '{"Employee","Company"}', true, $json${"type":"doc","content":[{"type":"heading","attrs":{"level":2,"sectionId":"section-1"}},{"type":"paragraph","content":[{"type":"text","text":"This contract is made between "},{"type":"patternly_variable","attrs":{"key":"our_company","label":"Our company","format":null},"marks":[{"type":"bold"}]},{"type":"text","text":" (the \""},{"type":"text","text":"Company","marks":[{"type":"bold"}]},{"type":"text","text":"\") and "},{"type":"patternly_variable","attrs":{"key":"counterparty","label":"Counterparty","format":null},"marks":[{"type":"bold"}]},{"type":"text","text":" (the \""},{"type":"text","text":"Employee","marks":[{"type":"bold"}]},{"type":"text","text":"\")."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-2"},"content":[{"type":"text","text":"1. Position"}]},{"type":"paragraph","content":[{"type":"text","text":"1.1 The Employee works as "},{"type":"patternly_variable","attrs":{"key":"job_title","label":"Job title","format":null}},{"type":"text","text":" from "},{"type":"patternly_variable","attrs":{"key":"effective_date","label":"Effective Date","format":"date:long"}},{"type":"text","text":" and reports to "},{"type":"patternly_variable","attrs":{"key":"manager_name","label":"Manager name","format":null}},{"type":"text","text":". The usual place of work is "},{"type":"patternly_variable","attrs":{"key":"work_place","label":"Work place","format":null}},{"type":"text","text":"."}]},{"type":"paragraph","content":[{"type":"text","text":"1.2 The first "},{"type":"patternly_variable","attrs":{"key":"probation_months","label":"Probation months","format":null}},{"type":"text","text":" months are a probation period, in which either side may end this contract with "},{"type":"patternly_variable","attrs":{"key":"probation_notice","label":"Probation notice","format":null}},{"type":"text","text":" weeks' written notice, or the shortest notice that the law allows if that is longer."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-3"},"content":[{"type":"text","text":"2. Hours and pay"}]},{"type":"paragraph","content":[{"type":"text","text":"2.1 The Employee works "},{"type":"patternly_variable","attrs":{"key":"weekly_hours","label":"Weekly hours","format":null}},{"type":"text","text":" hours a week. Overtime needs the Company's approval and is paid or given back as time off, as the law provides."}]},{"type":"paragraph","content":[{"type":"text","text":"2.2 The gross salary is "},{"type":"patternly_variable","attrs":{"key":"contract_value","label":"Contract value","format":"currency"}},{"type":"text","text":" a year. It is paid monthly, after the deductions that the law requires."}]},{"type":"paragraph","content":[{"type":"text","text":"2.4 The Company reimburses reasonable expenses that the Employee has for its business, against receipts."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-4"},"content":[{"type":"text","text":"3. Holidays and illness"}]},{"type":"paragraph","content":[{"type":"text","text":"3.1 The Employee has "},{"type":"patternly_variable","attrs":{"key":"holiday_days","label":"Holiday days","format":null}},{"type":"text","text":" days of paid holiday in a calendar year, besides public holidays. A year that is not worked in full counts in proportion."}]},{"type":"paragraph","content":[{"type":"text","text":"3.2 Whoever is ill tells the Company on the first day, and hands in a medical certificate where the law or the Company asks for one."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-5"},"content":[{"type":"text","text":"4. Secrecy"}]},{"type":"paragraph","content":[{"type":"text","text":"4.1 The Employee keeps the Company's trade secrets and other confidential information secret, during this contract and after it. This prevents nobody from reporting a suspected breach of law to an authority."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-6"},"content":[{"type":"text","text":"5. Results of the work"}]},{"type":"paragraph","content":[{"type":"text","text":"5.1 All rights in what the Employee makes in the course of the work belong to the Company, as far as the law allows. Where they arise with the Employee, the Employee assigns them to the Company."}]},{"type":"paragraph","content":[{"type":"text","text":"5.2 Works that the Employee made before this contract began stay the Employee's."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-7"},"content":[{"type":"text","text":"6. End of the contract"}]},{"type":"paragraph","content":[{"type":"text","text":"6.1 After the probation period either side may end this contract with "},{"type":"patternly_variable","attrs":{"key":"notice_period","label":"Notice period","format":null}},{"type":"text","text":"' written notice, or the notice that the law requires if that is longer."}]},{"type":"paragraph","content":[{"type":"text","text":"6.2 Either side may end it without notice for a reason that the law accepts."}]},{"type":"paragraph","content":[{"type":"text","text":"6.3 At the end the Employee returns what belongs to the Company, data and access included."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-8"},"content":[{"type":"text","text":"7. General"}]},{"type":"paragraph","content":[{"type":"text","text":"7.1 Changes to this contract need a text that both sides sign. If a provision is invalid, the others remain in force."}]},{"type":"paragraph","content":[{"type":"text","text":"7.2 This contract is governed by the law of "},{"type":"patternly_variable","attrs":{"key":"governing_law","label":"Governing Law","format":null}},{"type":"text","text":"."}]}]}$json$),
('098fdbe4-1529-4089-8a38-6e96138814e3', 'office-lease', 'Office Lease', 'For rooms that the company rents or lets: use, rent, costs, repairs and handing back.', 'property', 'standard', 15, true, '{"Other party","Company"}', false, $json${"type":"doc","content":[{"type":"heading","attrs":{"level":2,"sectionId":"section-1"}},{"type":"paragraph","content":[{"type":"text","text":"This lease is made between "},{"type":"patternly_variable","attrs":{"key":"landlord","label":"Landlord","format":null},"marks":[{"type":"bold"}]},{"type":"text","text":" (the \""},{"type":"text","text":"Landlord","marks":[{"type":"bold"}]},{"type":"text","text":"\") and "},{"type":"patternly_variable","attrs":{"key":"tenant","label":"Tenant","format":null},"marks":[{"type":"bold"}]},{"type":"text","text":" (the \""},{"type":"text","text":"Tenant","marks":[{"type":"bold"}]},{"type":"text","text":"\")."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-2"},"content":[{"type":"text","text":"1. The rooms"}]},{"type":"paragraph","content":[{"type":"text","text":"1.1 The Landlord lets to the Tenant the rooms at "},{"type":"patternly_variable","attrs":{"key":"address","label":"Address","format":null}},{"type":"text","text":", of about "},{"type":"patternly_variable","attrs":{"key":"area","label":"Area","format":null}},{"type":"text","text":", for use as offices."}]},{"type":"paragraph","content":[{"type":"text","text":"1.2 The Tenant has seen the rooms and takes them as they are. Defects that are known are listed in the record that both sign on handing over."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-3"},"content":[{"type":"text","text":"2. Term"}]},{"type":"paragraph","content":[{"type":"text","text":"2.1 The lease begins on "},{"type":"patternly_variable","attrs":{"key":"effective_date","label":"Effective Date","format":"date:long"}},{"type":"text","text":" and ends on "},{"type":"patternly_variable","attrs":{"key":"expiration_date","label":"Expiration date","format":"date:long"}},{"type":"text","text":"."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-4"},"content":[{"type":"text","text":"3. Rent and costs"}]},{"type":"paragraph","content":[{"type":"text","text":"3.1 The rent is "},{"type":"patternly_variable","attrs":{"key":"monthly_rent","label":"Monthly rent","format":"currency"}},{"type":"text","text":" a month, payable in advance by the third working day. Taxes are added where they apply."}]},{"type":"paragraph","content":[{"type":"text","text":"3.2 Heating, water, cleaning of shared areas and the like are charged by their actual cost, in proportion to the area let. The Tenant pays "},{"type":"patternly_variable","attrs":{"key":"monthly_costs","label":"Monthly costs","format":"currency"}},{"type":"text","text":" a month on account; the Landlord accounts for them once a year."}]},{"type":"paragraph","content":[{"type":"text","text":"3.3 The Tenant pays a deposit of "},{"type":"patternly_variable","attrs":{"key":"deposit","label":"Deposit","format":"currency"}},{"type":"text","text":". The Landlord returns it within three months after the lease ends, less what is owed."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-5"},"content":[{"type":"text","text":"4. Repairs and changes"}]},{"type":"paragraph","content":[{"type":"text","text":"4.1 The Landlord keeps the building, its roof and its installations in order. The Tenant keeps the rooms clean, and repairs what it or its visitors damage."}]},{"type":"paragraph","content":[{"type":"text","text":"4.2 Changes to the rooms need the Landlord's written consent, which isn't refused without good reason."}]},{"type":"paragraph","content":[{"type":"text","text":"4.3 If the rooms can't be used, or only in part, for a reason that is not the Tenant's, the rent falls in proportion until they can."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-6"},"content":[{"type":"text","text":"5. Use by others"}]},{"type":"paragraph","content":[{"type":"text","text":"5.1 The Tenant may sublet with the Landlord's written consent, which isn't refused without good reason."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-7"},"content":[{"type":"text","text":"6. Handing back"}]},{"type":"paragraph","content":[{"type":"text","text":"6.1 At the end the Tenant returns the rooms empty and clean, with all keys. It removes what it has built in, unless the Landlord wants to keep it."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-8"},"content":[{"type":"text","text":"7. General"}]},{"type":"paragraph","content":[{"type":"text","text":"7.1 Changes to this lease need a text that both sign. It is governed by the law of "},{"type":"patternly_variable","attrs":{"key":"governing_law","label":"Governing Law","format":null}},{"type":"text","text":", and the courts at the place of the rooms have jurisdiction."}]}]}$json$),
('947bf756-13b2-4331-8c17-0c726b6406fe', 'software-licence', 'Software Subscription', 'Access to software over the internet: what is included, what it costs, and what happens to the data.', 'intellectual_property', 'standard', 15, true, '{"Customer","Company"}', false, $json${"type":"doc","content":[{"type":"heading","attrs":{"level":2,"sectionId":"section-1"}},{"type":"paragraph","content":[{"type":"text","text":"This agreement is made on "},{"type":"patternly_variable","attrs":{"key":"effective_date","label":"Effective Date","format":"date:long"}},{"type":"text","text":" between "},{"type":"patternly_variable","attrs":{"key":"our_company","label":"Our company","format":null},"marks":[{"type":"bold"}]},{"type":"text","text":" (the \""},{"type":"text","text":"Provider","marks":[{"type":"bold"}]},{"type":"text","text":"\") and "},{"type":"patternly_variable","attrs":{"key":"counterparty","label":"Counterparty","format":null},"marks":[{"type":"bold"}]},{"type":"text","text":" (the \""},{"type":"text","text":"Customer","marks":[{"type":"bold"}]},{"type":"text","text":"\")."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-2"},"content":[{"type":"text","text":"1. The service"}]},{"type":"paragraph","content":[{"type":"text","text":"1.1 The Provider gives the Customer access to "},{"type":"patternly_variable","attrs":{"key":"product_name","label":"Product name","format":null}},{"type":"text","text":" (the \""},{"type":"text","text":"Service","marks":[{"type":"bold"}]},{"type":"text","text":"\") for up to "},{"type":"patternly_variable","attrs":{"key":"user_count","label":"User count","format":null}},{"type":"text","text":" users, and support by e-mail on working days."}]},{"type":"paragraph","content":[{"type":"text","text":"1.2 The Provider may improve the Service. It doesn't take away a function that the Customer materially relies on during a paid term."}]},{"type":"paragraph","content":[{"type":"text","text":"1.3 The Service is available at least "},{"type":"patternly_variable","attrs":{"key":"availability","label":"Availability","format":null}},{"type":"text","text":"% of each calendar month, announced maintenance apart."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-3"},"content":[{"type":"text","text":"2. Use"}]},{"type":"paragraph","content":[{"type":"text","text":"2.1 The Customer keeps its access data secret, uses the Service lawfully, and doesn't copy, resell or reverse engineer it, unless the law permits that regardless of this agreement."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-4"},"content":[{"type":"text","text":"3. Fees"}]},{"type":"paragraph","content":[{"type":"text","text":"3.1 The fee is "},{"type":"patternly_variable","attrs":{"key":"contract_value","label":"Contract value","format":"currency"}},{"type":"text","text":" for each year, payable in advance within "},{"type":"patternly_variable","attrs":{"key":"payment_days","label":"Payment days","format":null}},{"type":"text","text":" days of the invoice. Taxes are added where they apply."}]},{"type":"paragraph","content":[{"type":"text","text":"3.2 The Provider may raise the fee from the next term on if it says so at least 60 days before that term begins."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-5"},"content":[{"type":"text","text":"4. Data"}]},{"type":"paragraph","content":[{"type":"text","text":"4.1 What the Customer stores in the Service stays the Customer's. The Provider uses it only to provide the Service."}]},{"type":"paragraph","content":[{"type":"text","text":"4.2 Where this includes personal data, the parties sign a data processing agreement."}]},{"type":"paragraph","content":[{"type":"text","text":"4.3 The Customer can export its data at any time, and for 30 days after this agreement ends. After that the Provider deletes it, apart from routine backups, which are overwritten in their turn."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-6"},"content":[{"type":"text","text":"5. Rights"}]},{"type":"paragraph","content":[{"type":"text","text":"5.1 All rights in the Service stay with the Provider. For the term of this agreement the Customer has a non-exclusive, non-transferable right to use it."}]},{"type":"paragraph","content":[{"type":"text","text":"5.2 If somebody claims that the Service infringes their rights, the Provider defends the Customer against the claim and pays what a court awards, provided that the Customer reports the claim without delay and leaves the defence to the Provider."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-7"},"content":[{"type":"text","text":"6. Liability"}]},{"type":"paragraph","content":[{"type":"text","text":"6.1 Neither party limits its liability for intent, gross negligence, injury, or where the law forbids a limit. Apart from that, neither is liable for lost profit or indirect loss, and each party's liability in a contract year is limited to the fees of that year."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-8"},"content":[{"type":"text","text":"7. Term"}]},{"type":"paragraph","content":[{"type":"text","text":"7.1 This agreement begins on "},{"type":"patternly_variable","attrs":{"key":"effective_date","label":"Effective Date","format":"date:long"}},{"type":"text","text":" and runs until "},{"type":"patternly_variable","attrs":{"key":"expiration_date","label":"Expiration date","format":"date:long"}},{"type":"text","text":". It is extended by a year each time, unless either party gives notice in writing at least "},{"type":"patternly_variable","attrs":{"key":"notice_period","label":"Notice period","format":null}},{"type":"text","text":" before the end of a term."}]},{"type":"paragraph","content":[{"type":"text","text":"7.2 Either party may end it at once if the other materially breaches it and doesn't remedy that within 30 days of written notice. If the Provider gave the reason, it refunds what was paid for the time after that."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-9"},"content":[{"type":"text","text":"8. General"}]},{"type":"paragraph","content":[{"type":"text","text":"8.1 This is the whole agreement on its subject. Changes need a text that both parties agree to in writing. It is governed by the law of "},{"type":"patternly_variable","attrs":{"key":"governing_law","label":"Governing Law","format":null}},{"type":"text","text":", and the courts of "},{"type":"patternly_variable","attrs":{"key":"jurisdiction","label":"Jurisdiction","format":null}},{"type":"text","text":" have jurisdiction."}]}]}$json$),
('591a191b-3d9e-45ff-8565-686338864d8d', 'supply', 'Supply Agreement', 'For goods that the company buys again and again: orders, delivery, quality and prices.', 'business', 'standard', 15, true, '{"Supplier","Company"}', false, $json${"type":"doc","content":[{"type":"heading","attrs":{"level":2,"sectionId":"section-1"}},{"type":"paragraph","content":[{"type":"text","text":"This agreement is made on "},{"type":"patternly_variable","attrs":{"key":"effective_date","label":"Effective Date","format":"date:long"}},{"type":"text","text":" between "},{"type":"patternly_variable","attrs":{"key":"counterparty","label":"Counterparty","format":null},"marks":[{"type":"bold"}]},{"type":"text","text":" (the \""},{"type":"text","text":"Supplier","marks":[{"type":"bold"}]},{"type":"text","text":"\") and "},{"type":"patternly_variable","attrs":{"key":"our_company","label":"Our company","format":null},"marks":[{"type":"bold"}]},{"type":"text","text":" (the \""},{"type":"text","text":"Buyer","marks":[{"type":"bold"}]},{"type":"text","text":"\")."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-2"},"content":[{"type":"text","text":"1. Goods and orders"}]},{"type":"paragraph","content":[{"type":"text","text":"1.1 The Supplier sells the Buyer the following goods as the Buyer orders them: "},{"type":"patternly_variable","attrs":{"key":"goods","label":"Goods","format":null}},{"type":"text","text":"."}]},{"type":"paragraph","content":[{"type":"text","text":"1.2 The Buyer orders in writing, for which e-mail is enough. The Supplier confirms each order within three working days. It may refuse one only if the order goes beyond what it was told to expect and it can't meet it with reasonable effort."}]},{"type":"paragraph","content":[{"type":"text","text":"1.3 These terms apply to every order. Other terms, such as those printed on a confirmation or an invoice, don't."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-3"},"content":[{"type":"text","text":"2. Delivery"}]},{"type":"paragraph","content":[{"type":"text","text":"2.1 The Supplier delivers to "},{"type":"patternly_variable","attrs":{"key":"delivery_place","label":"Delivery place","format":null}},{"type":"text","text":" within "},{"type":"patternly_variable","attrs":{"key":"delivery_days","label":"Delivery days","format":null}},{"type":"text","text":" days of the order. Risk and ownership pass to the Buyer on delivery."}]},{"type":"paragraph","content":[{"type":"text","text":"2.2 Whoever sees that a delivery will be late says so at once. If it is more than 14 days late, the Buyer may cancel the order and buy elsewhere."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-4"},"content":[{"type":"text","text":"3. Quality"}]},{"type":"paragraph","content":[{"type":"text","text":"3.1 The goods are new, free of defects, fit for their usual purpose, and as described in the order."}]},{"type":"paragraph","content":[{"type":"text","text":"3.2 The Buyer reports visible defects within 14 days of delivery and others within 14 days of finding them. The Supplier repairs or replaces defective goods at its own cost, or refunds their price, for "},{"type":"patternly_variable","attrs":{"key":"warranty_months","label":"Warranty months","format":null}},{"type":"text","text":" months from delivery."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-5"},"content":[{"type":"text","text":"4. Prices and payment"}]},{"type":"paragraph","content":[{"type":"text","text":"4.1 The prices are those of the price list attached. The parties expect orders of about "},{"type":"patternly_variable","attrs":{"key":"contract_value","label":"Contract value","format":"currency"}},{"type":"text","text":" in total over the term; this obliges nobody to order."}]},{"type":"paragraph","content":[{"type":"text","text":"4.2 Invoices are payable within "},{"type":"patternly_variable","attrs":{"key":"payment_days","label":"Payment days","format":null}},{"type":"text","text":" days of receipt of the invoice and the goods, whichever is later."}]},{"type":"paragraph","content":[{"type":"text","text":"4.3 The Supplier may change prices once a year, with 90 days' written notice. The Buyer may then end this agreement before the change takes effect."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-6"},"content":[{"type":"text","text":"5. Responsible trade"}]},{"type":"paragraph","content":[{"type":"text","text":"5.1 The Supplier complies with the laws on safety, labour, environment and corruption that apply to it, employs no child or forced labour, and asks the same of its own suppliers."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-7"},"content":[{"type":"text","text":"6. Liability"}]},{"type":"paragraph","content":[{"type":"text","text":"6.1 Each party is liable as the law provides. The Supplier keeps product liability insurance of a usual amount, and shows proof of it on request."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-8"},"content":[{"type":"text","text":"7. Term"}]},{"type":"paragraph","content":[{"type":"text","text":"7.1 This agreement runs from "},{"type":"patternly_variable","attrs":{"key":"effective_date","label":"Effective Date","format":"date:long"}},{"type":"text","text":" until "},{"type":"patternly_variable","attrs":{"key":"expiration_date","label":"Expiration date","format":"date:long"}},{"type":"text","text":". Either party may end it earlier with "},{"type":"patternly_variable","attrs":{"key":"notice_period","label":"Notice period","format":null}},{"type":"text","text":"' written notice. Orders that were confirmed before are still carried out."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-9"},"content":[{"type":"text","text":"8. General"}]},{"type":"paragraph","content":[{"type":"text","text":"8.1 Changes need a text that both parties agree to in writing. This agreement is governed by the law of "},{"type":"patternly_variable","attrs":{"key":"governing_law","label":"Governing Law","format":null}},{"type":"text","text":", and the courts of "},{"type":"patternly_variable","attrs":{"key":"jurisdiction","label":"Jurisdiction","format":null}},{"type":"text","text":" have jurisdiction."}]}]}$json$),
('b0c18f6a-dc96-47b0-8009-fd26fbef39f8', 'service-levels', 'Service Level Agreement', 'How fast a service answers and how well it runs, and what the customer gets back when it doesn''t.', 'business', 'advanced', 15, true, '{"Customer","Company"}', false, $json${"type":"doc","content":[{"type":"heading","attrs":{"level":2,"sectionId":"section-1"}},{"type":"paragraph","content":[{"type":"text","text":"This agreement between "},{"type":"patternly_variable","attrs":{"key":"our_company","label":"Our company","format":null},"marks":[{"type":"bold"}]},{"type":"text","text":" (the \""},{"type":"text","text":"Provider","marks":[{"type":"bold"}]},{"type":"text","text":"\") and "},{"type":"patternly_variable","attrs":{"key":"counterparty","label":"Counterparty","format":null},"marks":[{"type":"bold"}]},{"type":"text","text":" (the \""},{"type":"text","text":"Customer","marks":[{"type":"bold"}]},{"type":"text","text":"\") is part of their agreement on "},{"type":"patternly_variable","attrs":{"key":"service_name","label":"Service name","format":null}},{"type":"text","text":" and applies from "},{"type":"patternly_variable","attrs":{"key":"effective_date","label":"Effective Date","format":"date:long"}},{"type":"text","text":"."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-2"},"content":[{"type":"text","text":"1. Availability"}]},{"type":"paragraph","content":[{"type":"text","text":"1.1 The service is available "},{"type":"patternly_variable","attrs":{"key":"availability","label":"Availability","format":null}},{"type":"text","text":"% of each calendar month. It counts as unavailable when users can't sign in or can't use one of its main functions."}]},{"type":"paragraph","content":[{"type":"text","text":"1.2 These don't count: maintenance that was announced at least three days before, for at most four hours a month and outside business hours; faults of the Customer's own systems or network; and events beyond the Provider's reasonable control."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-3"},"content":[{"type":"text","text":"2. Support"}]},{"type":"paragraph","content":[{"type":"text","text":"Critical"},{"type":"text","text":" — "},{"type":"text","text":"The service can't be used"},{"type":"text","text":" — "},{"type":"text","text":"1 hour"},{"type":"text","text":" — "},{"type":"text","text":"Day and night"}]},{"type":"paragraph","content":[{"type":"text","text":"High"},{"type":"text","text":" — "},{"type":"text","text":"A main function fails"},{"type":"text","text":" — "},{"type":"text","text":"4 business hours"},{"type":"text","text":" — "},{"type":"text","text":"On business days"}]},{"type":"paragraph","content":[{"type":"text","text":"Normal"},{"type":"text","text":" — "},{"type":"text","text":"A fault that can be worked around"},{"type":"text","text":" — "},{"type":"text","text":"1 business day"},{"type":"text","text":" — "},{"type":"text","text":"On business days"}]},{"type":"paragraph","content":[{"type":"text","text":"Low"},{"type":"text","text":" — "},{"type":"text","text":"A question or a wish"},{"type":"text","text":" — "},{"type":"text","text":"3 business days"},{"type":"text","text":" — "},{"type":"text","text":"As planned"}]},{"type":"paragraph","content":[{"type":"text","text":"2.1 Business hours are "},{"type":"patternly_variable","attrs":{"key":"business_hours","label":"Business hours","format":null}},{"type":"text","text":". The Customer reports faults to "},{"type":"patternly_variable","attrs":{"key":"support_address","label":"Support address","format":null}},{"type":"text","text":" and names their severity, which the Provider may correct with a reason."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-4"},"content":[{"type":"text","text":"3. Credits"}]},{"type":"paragraph","content":[{"type":"text","text":"3.1 For a month in which the service was less available than promised, the Customer gets back a part of that month's fee: 5% for each full half percentage point below the promise, and at most 50%."}]},{"type":"paragraph","content":[{"type":"text","text":"3.2 The Customer asks for credits within 30 days after the month. They are set off against the next invoice, or paid out if there is none."}]},{"type":"paragraph","content":[{"type":"text","text":"3.3 If availability stays below 95% in three months within half a year, the Customer may end the agreement on the service with 14 days' notice, and gets back what it has paid for the time after that."}]},{"type":"heading","attrs":{"level":2,"sectionId":"section-5"},"content":[{"type":"text","text":"4. Reports"}]},{"type":"paragraph","content":[{"type":"text","text":"4.1 Within ten days after each month the Provider reports availability, faults and answer times."}]}]}$json$)
) t (id, slug, title, summary, category_id, difficulty, estimated_minutes, signature_required, signature_party_keys, is_personal, body);

insert into public.patternly_listings (template_id, title, summary, category_id, primary_language, languages, jurisdiction_codes, tags, estimated_minutes,
  difficulty, publisher)
select id, title, summary, category_id, primary_language, languages, jurisdiction_codes, tags, estimated_minutes, difficulty, 'Standard library'
from public.patternly_templates where is_standard;

insert into public.patternly_clauses (id, title, category_id, risk_level, body_text, body_tiptap)
select id::uuid, title, category_id, risk_level, body_text, body::jsonb from (values
('ba114b86-7bb9-4506-8669-1c5b0d15bf74', 'Mutual confidentiality', 'confidentiality', 'low', 'Each party keeps secret what it learns from the other that is marked confidential or is evidently so, uses it for this agreement only, and shares it only with people who need it and are bound to the same secrecy. This doesn''t cover information that is public, was already known, was developed independently, or was lawfully received from others. These duties last for three years after this agreement ends, and for trade secrets as long as they remain secret.', $json${"type":"doc","content":[{"type":"paragraph","content":[{"type":"text","text":"Each party keeps secret what it learns from the other that is marked confidential or is evidently so, uses it for this agreement only, and shares it only with people who need it and are bound to the same secrecy. This doesn't cover information that is public, was already known, was developed independently, or was lawfully received from others. These duties last for three years after this agreement ends, and for trade secrets as long as they remain secret."}]}]}$json$),
('7d247c0a-0b6b-40ff-8833-06417cdf960e', 'One-way confidentiality', 'confidentiality', 'medium', '{{counterparty}} keeps secret what it learns from {{our_company}} in connection with this agreement, uses it for this agreement only, and returns or deletes it on request. This doesn''t cover information that is public or that it already had.', $json${"type":"doc","content":[{"type":"paragraph","content":[{"type":"patternly_variable","attrs":{"key":"counterparty","label":"Counterparty","format":null}},{"type":"text","text":" keeps secret what it learns from "},{"type":"patternly_variable","attrs":{"key":"our_company","label":"Our company","format":null}},{"type":"text","text":" in connection with this agreement, uses it for this agreement only, and returns or deletes it on request. This doesn't cover information that is public or that it already had."}]}]}$json$),
('392a5dde-f00f-4142-8238-df8e16dbccc5', 'Payment within 30 days', 'business', 'low', 'Invoices are payable within 30 days of receipt, without deduction. Prices exclude value added and sales taxes, which are added where they apply. An amount that is disputed in good faith may be withheld if the reason is given in writing before the due date and the rest is paid on time.', $json${"type":"doc","content":[{"type":"paragraph","content":[{"type":"text","text":"Invoices are payable within 30 days of receipt, without deduction. Prices exclude value added and sales taxes, which are added where they apply. An amount that is disputed in good faith may be withheld if the reason is given in writing before the due date and the rest is paid on time."}]}]}$json$),
('1acbcf56-60b5-45b3-878b-248605a09a10', 'Payment in advance', 'business', 'medium', 'The fees for each period are payable in advance, within 14 days of the invoice. Fees that were paid are not refunded, unless {{our_company}} ends this agreement without a reason that lies with {{counterparty}}.', $json${"type":"doc","content":[{"type":"paragraph","content":[{"type":"text","text":"The fees for each period are payable in advance, within 14 days of the invoice. Fees that were paid are not refunded, unless "},{"type":"patternly_variable","attrs":{"key":"our_company","label":"Our company","format":null}},{"type":"text","text":" ends this agreement without a reason that lies with "},{"type":"patternly_variable","attrs":{"key":"counterparty","label":"Counterparty","format":null}},{"type":"text","text":"."}]}]}$json$),
('b0f5e356-e453-4e05-8a71-d605aaed995c', 'Fixed term that is extended', 'business', 'low', 'This agreement begins on {{effective_date}} and runs until {{expiration_date}}. It is then extended by a year each time, unless either party gives notice in writing at least {{notice_period}} before the end of a term.', $json${"type":"doc","content":[{"type":"paragraph","content":[{"type":"text","text":"This agreement begins on "},{"type":"patternly_variable","attrs":{"key":"effective_date","label":"Effective Date","format":"date:long"}},{"type":"text","text":" and runs until "},{"type":"patternly_variable","attrs":{"key":"expiration_date","label":"Expiration date","format":"date:long"}},{"type":"text","text":". It is then extended by a year each time, unless either party gives notice in writing at least "},{"type":"patternly_variable","attrs":{"key":"notice_period","label":"Notice period","format":null}},{"type":"text","text":" before the end of a term."}]}]}$json$),
('0c96f0f2-c3a8-4bda-89fe-6f4a28243d52', 'Fixed term that ends', 'business', 'low', 'This agreement begins on {{effective_date}} and ends on {{expiration_date}} without notice. An extension needs a text that both parties sign.', $json${"type":"doc","content":[{"type":"paragraph","content":[{"type":"text","text":"This agreement begins on "},{"type":"patternly_variable","attrs":{"key":"effective_date","label":"Effective Date","format":"date:long"}},{"type":"text","text":" and ends on "},{"type":"patternly_variable","attrs":{"key":"expiration_date","label":"Expiration date","format":"date:long"}},{"type":"text","text":" without notice. An extension needs a text that both parties sign."}]}]}$json$),
('f7e47d5a-ce02-4211-87d4-9c05ef21af18', 'Termination for cause', 'business', 'low', 'Either party may end this agreement at once by written notice if the other materially breaches it and doesn''t remedy the breach within 30 days of being asked to in writing, or becomes insolvent.', $json${"type":"doc","content":[{"type":"paragraph","content":[{"type":"text","text":"Either party may end this agreement at once by written notice if the other materially breaches it and doesn't remedy the breach within 30 days of being asked to in writing, or becomes insolvent."}]}]}$json$),
('d2aaa736-86a6-4c9e-8f05-68f04cdbb76f', 'Termination for convenience', 'business', 'medium', 'Either party may end this agreement at any time, without giving a reason, by {{notice_period}}'' written notice. What was ordered and delivered until then is paid for.', $json${"type":"doc","content":[{"type":"paragraph","content":[{"type":"text","text":"Either party may end this agreement at any time, without giving a reason, by "},{"type":"patternly_variable","attrs":{"key":"notice_period","label":"Notice period","format":null}},{"type":"text","text":"' written notice. What was ordered and delivered until then is paid for."}]}]}$json$),
('076f37ec-f62f-480c-8da1-028d13863cfb', 'Liability limited to the yearly fees', 'business', 'medium', 'Neither party limits its liability for death or personal injury, fraud, intent or gross negligence, or where the law forbids a limit. Apart from that, neither party is liable for lost profit or indirect loss, and each party''s total liability in a contract year is limited to the fees paid and payable in that year.', $json${"type":"doc","content":[{"type":"paragraph","content":[{"type":"text","text":"Neither party limits its liability for death or personal injury, fraud, intent or gross negligence, or where the law forbids a limit. Apart from that, neither party is liable for lost profit or indirect loss, and each party's total liability in a contract year is limited to the fees paid and payable in that year."}]}]}$json$),
('e2b9510d-6988-4379-86b5-ddc13b55e1b0', 'Liability limited to twice the yearly fees', 'business', 'high', 'Neither party limits its liability for death or personal injury, fraud, intent or gross negligence, or where the law forbids a limit. Apart from that, each party''s total liability in a contract year is limited to twice the fees paid and payable in that year, and for breaches of confidentiality and data protection to five times these fees.', $json${"type":"doc","content":[{"type":"paragraph","content":[{"type":"text","text":"Neither party limits its liability for death or personal injury, fraud, intent or gross negligence, or where the law forbids a limit. Apart from that, each party's total liability in a contract year is limited to twice the fees paid and payable in that year, and for breaches of confidentiality and data protection to five times these fees."}]}]}$json$),
('8634bdc2-52c9-4e42-8af9-78fec3aeeb32', 'Claims of others about rights', 'business', 'medium', 'If somebody claims that what {{our_company}} provides under this agreement infringes their rights, {{our_company}} defends {{counterparty}} against the claim and pays what a court awards or a settlement provides. {{counterparty}} reports the claim without delay, leaves the defence to {{our_company}} and helps as is reasonable.', $json${"type":"doc","content":[{"type":"paragraph","content":[{"type":"text","text":"If somebody claims that what "},{"type":"patternly_variable","attrs":{"key":"our_company","label":"Our company","format":null}},{"type":"text","text":" provides under this agreement infringes their rights, "},{"type":"patternly_variable","attrs":{"key":"our_company","label":"Our company","format":null}},{"type":"text","text":" defends "},{"type":"patternly_variable","attrs":{"key":"counterparty","label":"Counterparty","format":null}},{"type":"text","text":" against the claim and pays what a court awards or a settlement provides. "},{"type":"patternly_variable","attrs":{"key":"counterparty","label":"Counterparty","format":null}},{"type":"text","text":" reports the claim without delay, leaves the defence to "},{"type":"patternly_variable","attrs":{"key":"our_company","label":"Our company","format":null}},{"type":"text","text":" and helps as is reasonable."}]}]}$json$),
('e47c8fad-2161-4705-859e-684c92555606', 'Correction of defects', 'business', 'low', 'Defects that are reported within 90 days of delivery are corrected at no charge. If that fails twice, the fees for the defective part are refunded.', $json${"type":"doc","content":[{"type":"paragraph","content":[{"type":"text","text":"Defects that are reported within 90 days of delivery are corrected at no charge. If that fails twice, the fees for the defective part are refunded."}]}]}$json$),
('c86000a6-7848-4f6e-8841-982ebde9e809', 'Results belong to the customer', 'intellectual_property', 'low', 'On full payment, all rights in the results that were made for the customer under this agreement pass to the customer. Tools, methods and materials that existed before remain with whoever owned them; where results contain them, the customer may use them as part of the results without limit in time or place.', $json${"type":"doc","content":[{"type":"paragraph","content":[{"type":"text","text":"On full payment, all rights in the results that were made for the customer under this agreement pass to the customer. Tools, methods and materials that existed before remain with whoever owned them; where results contain them, the customer may use them as part of the results without limit in time or place."}]}]}$json$),
('4e839516-ce1e-418b-8bca-c7a0bbe239ce', 'Results are licensed', 'intellectual_property', 'medium', 'All rights in the results stay with whoever made them. The other party may use the results for its own business without limit in time or place, and may not pass them on to others.', $json${"type":"doc","content":[{"type":"paragraph","content":[{"type":"text","text":"All rights in the results stay with whoever made them. The other party may use the results for its own business without limit in time or place, and may not pass them on to others."}]}]}$json$),
('00f93a41-b7d1-48cf-8126-98b7664b780f', 'Personal data', 'privacy', 'medium', 'Each party complies with the data protection law that applies to it. Where one processes personal data on behalf of the other, they sign a data processing agreement before that begins.', $json${"type":"doc","content":[{"type":"paragraph","content":[{"type":"text","text":"Each party complies with the data protection law that applies to it. Where one processes personal data on behalf of the other, they sign a data processing agreement before that begins."}]}]}$json$),
('99330f16-d482-4001-830b-eaf012e2dfb4', 'Availability of 99.5%', 'business', 'medium', 'The service is available at least 99.5% of each calendar month, announced maintenance apart. For a month in which it is not, 5% of that month''s fee is credited for each full half percentage point below that, up to 50%.', $json${"type":"doc","content":[{"type":"paragraph","content":[{"type":"text","text":"The service is available at least 99.5% of each calendar month, announced maintenance apart. For a month in which it is not, 5% of that month's fee is credited for each full half percentage point below that, up to 50%."}]}]}$json$),
('ad5984ac-16e0-45a5-867c-474da4ef4c44', 'No hiring of each other''s people', 'business', 'medium', 'During this agreement and for a year after it, neither party hires people of the other with whom it worked under this agreement, unless they answer a public advertisement or the other party agrees.', $json${"type":"doc","content":[{"type":"paragraph","content":[{"type":"text","text":"During this agreement and for a year after it, neither party hires people of the other with whom it worked under this agreement, unless they answer a public advertisement or the other party agrees."}]}]}$json$),
('e877b0e5-9fe7-4f8e-8a4e-de912e5a21d5', 'Events beyond control', 'business', 'low', 'Neither party is responsible for a failure or delay caused by events beyond its reasonable control, such as natural disasters, war, strikes of others or failures of public networks, if it tells the other promptly and does what it can to limit the effects. If this lasts for more than 60 days, either party may end this agreement by written notice.', $json${"type":"doc","content":[{"type":"paragraph","content":[{"type":"text","text":"Neither party is responsible for a failure or delay caused by events beyond its reasonable control, such as natural disasters, war, strikes of others or failures of public networks, if it tells the other promptly and does what it can to limit the effects. If this lasts for more than 60 days, either party may end this agreement by written notice."}]}]}$json$),
('9129b730-24dc-4348-80d0-c9f9a8d4e2e2', 'No transfer without consent', 'business', 'low', 'Neither party may transfer this agreement, or rights under it, without the other''s written consent, which isn''t unreasonably withheld. A transfer of the whole business with this agreement needs notice only.', $json${"type":"doc","content":[{"type":"paragraph","content":[{"type":"text","text":"Neither party may transfer this agreement, or rights under it, without the other's written consent, which isn't unreasonably withheld. A transfer of the whole business with this agreement needs notice only."}]}]}$json$),
('2fb0f219-a2a1-4730-878c-8c15ee9b86bd', 'Talks before court', 'business', 'low', 'The parties first try to settle any dispute between senior representatives. If they can''t do so within 30 days of one party''s written request, either may go to court. Urgent protection by a court can be sought at any time.', $json${"type":"doc","content":[{"type":"paragraph","content":[{"type":"text","text":"The parties first try to settle any dispute between senior representatives. If they can't do so within 30 days of one party's written request, either may go to court. Urgent protection by a court can be sought at any time."}]}]}$json$),
('8ec66656-1aa3-49cb-8151-5f884a3765f1', 'Governing law and courts', 'business', 'low', 'This agreement is governed by the law of {{governing_law}}, without its conflict-of-law rules. The courts of {{jurisdiction}} have exclusive jurisdiction.', $json${"type":"doc","content":[{"type":"paragraph","content":[{"type":"text","text":"This agreement is governed by the law of "},{"type":"patternly_variable","attrs":{"key":"governing_law","label":"Governing Law","format":null}},{"type":"text","text":", without its conflict-of-law rules. The courts of "},{"type":"patternly_variable","attrs":{"key":"jurisdiction","label":"Jurisdiction","format":null}},{"type":"text","text":" have exclusive jurisdiction."}]}]}$json$),
('9a887c5c-ca00-4c14-8f8e-d9d378de6962', 'Whole agreement', 'business', 'low', 'This document contains everything that the parties have agreed on its subject and replaces earlier talks and drafts. Changes need a text that both parties sign. If a provision is invalid, the others remain in force, and the parties replace it with a valid one that comes closest to what they intended.', $json${"type":"doc","content":[{"type":"paragraph","content":[{"type":"text","text":"This document contains everything that the parties have agreed on its subject and replaces earlier talks and drafts. Changes need a text that both parties sign. If a provision is invalid, the others remain in force, and the parties replace it with a valid one that comes closest to what they intended."}]}]}$json$)
) c (id, title, category_id, risk_level, body_text, body);
