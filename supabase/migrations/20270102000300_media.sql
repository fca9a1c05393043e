-- Pages that people outside open by a link.

create table public.page_links (
  id uuid primary key default gen_random_uuid(),
  page_id uuid not null references public.pages (id) on delete cascade,
  -- The link's secret. It stays readable to those who may copy the link.
  token text not null unique default replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', ''),
  expires_at timestamptz,
  is_active boolean not null default true,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create unique index one_link_per_page on public.page_links (page_id) where is_active;
create index on public.page_links (page_id);
select app.touches('public.page_links');
select app.protect_on_page('public.page_links');
select app.stamp('public.page_links');
-- Whoever may not change pages has no use for their links either.
create policy by_editor on public.page_links as restrictive to authenticated
  using (page_id in (select id from public.pages where workspace_id = any ((select app.my_workspaces('editor'))::uuid[])));
select app.open_outside('public.page_links', 'page');

-- A page that is taken out of its colleagues' sight is taken from people outside as well, with all pages
-- below it. Its owner may share it anew.
create function app.end_page_links() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.page_links where page_id = new.id;
  return null;
end $$;
create trigger end_links after update on public.pages for each row
  when (new.private_to is not null and new.private_to is distinct from old.private_to)
  execute function app.end_page_links();
