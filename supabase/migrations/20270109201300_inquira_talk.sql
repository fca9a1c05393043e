-- What those whom an author lets do so say about a form.
create table public.inquira_comments (
  id uuid primary key default gen_random_uuid(),
  form_id uuid not null references public.inquira_forms (id) on delete cascade,
  parent_id uuid references public.inquira_comments (id) on delete cascade,
  author_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  body text not null check (trim(body) <> '' and length(body) <= 20000),
  is_resolved boolean not null default false,
  resolved_by uuid references auth.users (id) on delete set null,
  resolved_at timestamptz,
  created_at timestamptz not null default now()
);
create index on public.inquira_comments (form_id, created_at);
create index on public.inquira_comments (parent_id) where parent_id is not null;
create index on public.inquira_comments (author_id);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.inquira_do(p_response_id uuid, p_action text, p_settings jsonb default '{}') returns void
language plpgsql set search_path = '' as $$
begin
  if p_action <> all ('{create_task,add_contact}') or not exists (select from public.inquira_responses where id = p_response_id) then
    raise exception 'This answer is no longer here.' using errcode = 'PT404';
  end if;
  perform app.inquira_act(p_response_id, p_action, p_settings, '{}');
end $$;

select app.offer('public.inquira_do(uuid,text,jsonb)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

select app.lock_table('public.inquira_comments');
create policy read on public.inquira_comments for select to authenticated using (form_id in (select id from public.inquira_forms));
create policy add on public.inquira_comments for insert to authenticated with check (
  author_id = (select auth.uid()) and form_id in (
    select id from public.inquira_forms where workspace_id || ' ' || user_id = any ((select app.my_form_authors('commenter'))::text[])));
create policy change on public.inquira_comments for update to authenticated using (form_id in (
  select id from public.inquira_forms where workspace_id || ' ' || user_id = any ((select app.my_form_authors('commenter'))::text[])));
create policy remove on public.inquira_comments for delete to authenticated using (
  author_id = (select auth.uid()) and form_id in (select id from public.inquira_forms)
  or form_id in (select id from public.inquira_forms where user_id = (select auth.uid())));
-- What somebody has said, nobody else words anew.
revoke update on public.inquira_comments from authenticated;
grant update (is_resolved, resolved_by, resolved_at) on public.inquira_comments to authenticated;
select app.announce('public.inquira_comments');
