-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.pactora_missing_signer(p_contract public.pactora_contracts, p_agreement_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select 'Two people of your company have to sign a contract of this value.' || case when p_agreement_id is null then ' Enter both as its parties.' else '' end
  where app.pactora_setting(p_contract.workspace_id, 'perm.dualSignature') = 'true'
    and p_contract.value >= coalesce(app.whole(app.pactora_setting(p_contract.workspace_id, 'perm.dualSignatureFrom')), 0)
    and 2 > case when p_agreement_id is null then (
      select count(distinct lower(name)) from public.pactora_parties where contract_id = p_contract.id and role = 'our_company')
    else (
      select count(distinct lower(s.email)) from public.inkseal_signers s join auth.users u on lower(u.email) = lower(s.email)
      join public.workspace_members m on m.user_id = u.id and m.workspace_id = p_contract.workspace_id and m.role <> 'guest'
      where s.document_id = p_agreement_id and s.role <> 'cc') end
$$;
set check_function_bodies = on;
-- End of the functions.
